import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { missingEngines, requireChromium } from './browsers.mjs';

const folder = mkdtempSync(join(tmpdir(), 'orvane-test-'));
const resultFile = join(folder, 'result.json');
process.env.CHROMIUM_PATH = requireChromium();
process.env.ORVANE_WHOLE_RUN = 'yes';
const leftOut = missingEngines();

// The checks end early, so their output is held back until the tests have finished.
const checks = [
  run('Types', 'typescript/bin/tsc', ['--noEmit'], 'pipe'),
  run('Format and lint', '@biomejs/biome/bin/biome', ['check', '--error-on-warnings'], 'pipe'),
];
const tests = await run(
  'Tests',
  'vitest/vitest.mjs',
  ['run', '--reporter=default', '--reporter=json', `--outputFile=${resultFile}`],
  'inherit',
);

let failed = 0;
for (const { name, ok, output } of await Promise.all(checks)) {
  console.log(`${name}: ${ok ? 'passed' : `failed\n${output}`}`);
  if (!ok) failed += 1;
}

if (leftOut.length > 0) {
  console.log(`Left out: the tests in ${leftOut.join(' and ')}, which can't be had here.`);
  // Whoever decides by this run whether a change is taken needs them all.
  if (process.env.CI) failed += 1;
}

const counts = readCounts();
// If a test file can't be loaded, or an error occurs outside a test, the run fails without a failed test.
failed += counts.numFailedTests || (tests.ok ? 0 : 1);
console.log(`\n${counts.numPassedTests} passed, ${failed} failed`);
rmSync(folder, { recursive: true });
process.exit(failed ? 1 : 0);

function readCounts(): { numPassedTests: number; numFailedTests: number } {
  try {
    return JSON.parse(readFileSync(resultFile, 'utf8'));
  } catch {
    return { numPassedTests: 0, numFailedTests: 0 };
  }
}

interface Outcome {
  name: string;
  ok: boolean;
  output: string;
}

function run(name: string, program: string, words: string[], stdio: 'pipe' | 'inherit'): Promise<Outcome> {
  // NODE_ENV was set for this script. The started programs choose their own value.
  const { NODE_ENV: _, ...env } = process.env;
  const child = spawn(process.execPath, [join('node_modules', program), ...words], {
    env,
    stdio: ['ignore', stdio, stdio],
  });
  let output = '';
  child.stdout?.on('data', (text) => (output += text));
  child.stderr?.on('data', (text) => (output += text));
  return new Promise((resolve, reject) => {
    child.on('error', reject);
    child.on('close', (code) => resolve({ name, ok: code === 0, output }));
  });
}
