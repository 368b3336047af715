import { openProgram } from '../../platform/commands'

/** Waits for the end of a process, the first argument, and opens the application with all others. */
const SCRIPT = `
process=$1
bundle=$2
shift 2
while kill -0 "$process" 2>/dev/null; do sleep 0.1; done
exec open -n -a "$bundle" --args "$@"
`

type Restart = { processId: number; bundlePath: string; args: string[] }

/**
 * Opens an application of macOS anew once its process has ended. The system itself then starts it, and does not take
 * it for a part of the program that had started it before.
 */
export const reopenBundle = ({ processId, bundlePath, args }: Restart) => {
  const given = ['restart', String(processId), bundlePath, ...args]
  void openProgram('/bin/sh', ['-c', SCRIPT, ...given])
}
