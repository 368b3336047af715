/** The machine and its load at one moment. What could not be read is null. */
export type SystemSample = {
  cpuModel: string | null
  cpuCores: number | null
  ramMb: number
  arch: string
  osVersion: string
  cpuLoadPct: number | null
  memFreePct: number | null
}
