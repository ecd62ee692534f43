import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Visitor } from '#kit/visitor.ts';
import { standInKey } from './stand-in-key.ts';
import { type RunningStandIn, startStandIn } from './start.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvane-kept-'));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

/** Starts the stand-in in a separate process, which can then be killed. */
async function startApart(): Promise<{ process: ChildProcess; url: string }> {
  const script = `
    import { runnerImport } from 'vite';
    const { module } = await runnerImport(${JSON.stringify(join(import.meta.dirname, 'start.ts'))});
    console.log((await module.startStandIn({ folder: ${JSON.stringify(folder)} })).url);`;
  const started = spawn(process.execPath, ['--input-type=module', '-e', script], {
    cwd: import.meta.dirname,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const url = await new Promise<string>((done, fail) => {
    started.stdout.once('data', (line) => done(String(line).trim()));
    started.once('exit', () => fail(new Error('The stand-in did not start.')));
  });
  return { process: started, url };
}

test('a kill loses nothing that was acknowledged, and people stay signed in', async () => {
  const apart = await startApart();
  const ann = await Visitor.arrive({ url: apart.url, key: standInKey() }, 'ann@example.com');
  await expect(startStandIn({ folder })).rejects.toThrow('already running');

  let acknowledged = 0;
  await ann.ask('POST', '/rest/v1/orvane_store', { rev: 0, doc: {} });
  const doc = { text: 'x'.repeat(200_000) };
  const gone = once(apart.process, 'exit');
  for (let rev = 1; ; rev++) {
    const answer = await ann
      .ask('PATCH', '/rest/v1/orvane_store?rev=gt.-1', { rev, doc })
      .catch(() => undefined);
    if (!answer) break;
    expect(answer.status).toBe(204);
    acknowledged = rev;
    // On a slow machine, even the first writes can take a second.
    if (rev === 5) setTimeout(() => apart.process.kill('SIGKILL'), 100);
  }

  // Its connections end a moment before the system has removed the guard of the folder.
  await gone;
  const again = await startStandIn({ folder });
  try {
    const back = new Visitor(again, ann.email);
    back.token = ann.token;
    const [row] = (await back.ask('GET', '/rest/v1/orvane_store')).body;
    // The write that was under way may have been stored, too.
    expect([acknowledged, acknowledged + 1]).toContain(row.rev);
    expect(row.doc).toEqual(doc);
    expect((await back.signIn()).status).toBe(200);
  } finally {
    await again.close();
  }
});

test('faults affect the requests that they name, as often as they say', async () => {
  const standIn: RunningStandIn = await startStandIn();
  try {
    const ann = await Visitor.arrive(standIn, 'ann@example.com');
    const read = () => ann.ask('GET', '/rest/v1/orvane_store?select=rev');
    const write = () => ann.ask('POST', '/rest/v1/orvane_store', { rev: 5, doc: {} });

    standIn.faults.add({ fault: 'lost-answer', method: 'POST', at: 'orvane_store', times: 1 });
    await expect(write()).rejects.toThrow();
    expect((await read()).body).toEqual([{ rev: 5 }]);

    await ann.ask('POST', '/stand-in/faults', { fault: 429, at: 'select=rev', times: 1 });
    expect((await read()).status).toBe(429);
    expect((await read()).status).toBe(200);

    standIn.faults.add({ fault: 'no-answer' });
    await expect(read()).rejects.toThrow();
    await expect(read()).rejects.toThrow();
    await ann.ask('DELETE', '/stand-in/faults');

    standIn.faults.add({ fault: 'not-json', times: 1 });
    expect((await read()).body).toContain('<p>');
    standIn.faults.add({ fault: 'no-procedure', at: 'rpc/', times: 1 });
    expect((await ann.call('two_step_ok')).body.code).toBe('PGRST202');
    standIn.faults.add({ fault: 'slow', delay: 300, times: 1 });
    const before = performance.now();
    expect((await read()).body).toEqual([{ rev: 5 }]);
    expect(performance.now() - before).toBeGreaterThan(290);
  } finally {
    await standIn.close();
  }
});
