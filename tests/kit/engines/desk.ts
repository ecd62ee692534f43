import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';

/**
 * A screen with a mouse and a keyboard of its own. What the browser on it gets is real input. What browsers' own tools
 * for tests send in its place leaves events out that people cause, above all while they drag something.
 */
export class Desk {
  /** What programs have to know to be seen there. */
  readonly env: NodeJS.ProcessEnv;
  readonly #screen: ChildProcess;

  private constructor(env: NodeJS.ProcessEnv, screen: ChildProcess) {
    this.env = env;
    this.#screen = screen;
  }

  static async open(width: number, height: number): Promise<Desk> {
    const size = `${width}x${height}x24`;
    // It ends with the tests, however these end, and all programs on it end with it.
    const words = [
      '--pdeathsig',
      'KILL',
      'Xvfb',
      '-displayfd',
      '3',
      '-screen',
      '0',
      size,
      '-nolisten',
      'tcp',
    ];
    const screen = spawn('setpriv', words, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
    const [number] = await once(screen.stdio[3] as NodeJS.ReadableStream, 'data');
    const env = { ...process.env, DISPLAY: `:${String(number).trim()}` };
    // Gives the focus to the browser, and the whole screen.
    spawn('matchbox-window-manager', ['-use_titlebar', 'no'], { env, stdio: 'ignore' });
    return new Desk(env, screen);
  }

  /** Moves the mouse and presses keys, in the words of `xdotool`. */
  async hand(...words: (string | number)[]): Promise<void> {
    const hand = spawn('xdotool', words.map(String), {
      env: this.env,
      stdio: ['ignore', 'ignore', 'inherit'],
    });
    const [code] = await once(hand, 'exit');
    if (code !== 0) throw new Error(`The hand can't do this: ${words.join(' ')}`);
  }

  close(): void {
    this.#screen.kill();
  }
}
