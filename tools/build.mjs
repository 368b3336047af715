import { rmSync } from 'node:fs'
import { build } from 'esbuild'

// Split, because a module that is imported later must not load earlier.
const forNode = {
  platform: 'node',
  format: 'esm',
  target: 'node20',
  packages: 'external',
  splitting: true,
}
const forPages = { platform: 'browser', format: 'iife', target: 'chrome140' }

/** Writes the program to `dist`: the main process, the scripts that pages begin with, and the pages. */
export const buildProgram = async () => {
  rmSync('dist', { recursive: true, force: true })
  const common = { bundle: true, sourcemap: 'linked', logLevel: 'warning' }
  await Promise.all([
    build({
      ...common,
      ...forNode,
      entryPoints: {
        main: 'app/main/index.ts',
        demo: 'app/testing/demo.ts',
        bench: 'app/testing/bench.ts',
      },
      outdir: 'dist',
    }),
    build({
      ...common,
      ...forPages,
      entryPoints: {
        bridge: 'app/bridge/desktopAgent.ts',
        pageGuard: 'app/main/platform/linux/inPage/guard.ts',
      },
      alias: { electron: './app/main/platform/linux/inPage/electron.ts' },
      outdir: 'dist',
    }),
    build({
      ...common,
      ...forPages,
      entryPoints: [
        'app/renderer/index.html',
        'app/renderer/renderer.ts',
        'app/renderer/style.css',
      ],
      loader: { '.html': 'copy' },
      outbase: 'app',
      outdir: 'dist/pages',
    }),
  ])
}
