import { expect, test, vi } from 'vitest';
import { WorkerLink } from './worker-link.ts';

const minutes = 60_000;

test('a worker that never starts is given up long before one that is working', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let answerStart = false;
  const worker = {
    postMessage: (_: string, [port]: [MessagePort]) => answerStart && port.postMessage('received'),
    terminate: vi.fn(),
  };
  const link = new WorkerLink<string, string>(() => worker as unknown as Worker, 0, 10 * minutes);
  const ends: string[] = [];
  const ask = (name: string) => link.ask(name).catch(() => ends.push(name));

  const first = ask('never starts');
  await vi.advanceTimersByTimeAsync(minutes);
  await first;
  expect(ends).toEqual(['never starts']);
  expect(worker.terminate).toHaveBeenCalledOnce();

  answerStart = true;
  const second = ask('is working');
  // Messages between ports take a real moment.
  await new Promise((done) => setImmediate(done));
  await vi.advanceTimersByTimeAsync(9 * minutes);
  expect(ends).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(minutes);
  await second;
  expect(ends).toHaveLength(2);
});

test('a request that is still open when another one was answered keeps its worker, and ends if that fails', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const ports = new Map<string, MessagePort>();
  const worker = {
    postMessage: (name: string, [port]: [MessagePort]) => ports.set(name, port),
    terminate: vi.fn(),
  };
  const link = new WorkerLink<string, string>(() => worker as unknown as Worker, 10_000, minutes);
  const ends: string[] = [];
  const ask = (name: string) =>
    link.ask(name).then(
      () => ends.push(name),
      () => ends.push(`${name} failed`),
    );

  const [quick, slow] = [ask('quick'), ask('slow')];
  ports.get('slow')?.postMessage('received');
  await new Promise((done) => setImmediate(done));
  ports.get('quick')?.postMessage({ answer: '' });
  await quick;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(worker.terminate).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(30_000);
  await slow;
  expect(ends).toEqual(['quick', 'slow failed']);
});
