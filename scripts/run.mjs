import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

// Runs scripts/<name>.ts. This file can only use Node itself, because the packages may not be installed yet. That is
// why it isn't written in TypeScript.

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

const oldest = { major: 20, minor: 19 };
const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
if (major < oldest.major || (major === oldest.major && minor < oldest.minor)) {
  console.error(
    `Orvane needs Node.js ${oldest.major}.${oldest.minor} or newer, and this is ${process.version}.\n` +
      'Get it from https://nodejs.org',
  );
  process.exit(1);
}

if (!packagesInstalled()) {
  console.log('Installing packages…');
  const npm = spawnSync('npm', ['ci'], { stdio: 'inherit', shell: process.platform === 'win32' });
  if (npm.status !== 0) process.exit(npm.status ?? 1);
}

const { runnerImport } = await import('vite');
await runnerImport(`./scripts/${process.argv[2]}.ts`);

function packagesInstalled() {
  const present = packagesIn('node_modules/.package-lock.json');
  return Object.entries(packagesIn('package-lock.json')).every(
    ([path, { version, optional }]) => path === '' || optional || present[path]?.version === version,
  );
}

/**
 * @param {string} lockFile
 * @returns {Record<string, { version?: string, optional?: boolean }>}
 */
function packagesIn(lockFile) {
  try {
    return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
  } catch {
    return {};
  }
}
