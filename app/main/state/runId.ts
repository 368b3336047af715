/** A run keeps its id through all its pauses. */
export const newRunId = () => {
  const random = Math.floor(Math.random() * 1_000_000)
  return `run_${Date.now().toString(36)}${random.toString(36)}`
}
