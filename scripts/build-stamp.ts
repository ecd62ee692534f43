import { spawnSync } from 'node:child_process';
import type { Plugin } from 'vite';

/**
 * The oldest version of the phone app in which the pages of this build work. Increase it when they need new functions
 * of the app.
 */
const needsNative = 1;

/** Identifies this build: in the build itself, and in `build.json` for pages that are still open. */
export function buildStamp(): Plugin {
  const builtAt = new Date().toISOString();
  return {
    name: 'build-stamp',
    apply: 'build',
    config: () => ({ define: { 'import.meta.env.ORVANE_BUILT_AT': JSON.stringify(builtAt) } }),
    generateBundle() {
      // Without git, for example in an unpacked archive, the commit stays empty.
      const commit =
        spawnSync('git', ['rev-parse', '--verify', '--quiet', 'HEAD'], { encoding: 'utf8' }).stdout?.trim() ??
        '';
      const source = JSON.stringify({ commit, builtAt, needsNative });
      this.emitFile({ type: 'asset', fileName: 'build.json', source });
    },
  };
}
