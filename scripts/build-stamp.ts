import { spawnSync } from 'node:child_process';
import type { Plugin } from 'vite';

/** The oldest phone app that the pages of this build can run in. Raise it when they need more of the app. */
const needsNative = 1;

/** Tells which build this is: to the build itself, and in `build.json` to the pages that are still open. */
export function buildStamp(): Plugin {
  const builtAt = new Date().toISOString();
  return {
    name: 'build-stamp',
    apply: 'build',
    config: () => ({ define: { 'import.meta.env.ORVANE_BUILT_AT': JSON.stringify(builtAt) } }),
    generateBundle() {
      // Without git, as in an unpacked archive, the commit stays empty.
      const commit =
        spawnSync('git', ['rev-parse', '--verify', '--quiet', 'HEAD'], { encoding: 'utf8' }).stdout?.trim() ??
        '';
      const source = JSON.stringify({ commit, builtAt, needsNative });
      this.emitFile({ type: 'asset', fileName: 'build.json', source });
    },
  };
}
