import { buildConfig } from '#foundation/build-settings.ts';
import { cutText, foldSpaces } from '#foundation/text.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';

const longestMessage = 160;
const mostReports = 10;

const reported = new Set<string>();

/** Removes everything from an error message that a person may have typed: quoted texts, addresses and long numbers. */
export function scrubMessage(message: string): string {
  // If the closing quote is missing, everything up to the end is removed.
  return foldSpaces(message)
    .replace(/"[^"]*"|“[^”]*(?:”|$)|‘[^’]*(?:’|$)/g, '"…"')
    .replace(/'([^']*)'|`([^`]*)`/g, (quoted, single, back) => {
      const passage: string = single ?? back;
      // A short word is a name in the code.
      return passage.length > 40 || /\s/.test(passage) ? '"…"' : quoted;
    })
    .replace(/[^\s@"<>()]{1,64}@[\p{L}\p{N}.-]{1,255}/gu, '[email]')
    .replace(/\d{5,}/g, '[n]')
    .trim();
}

function pageInAddress(): string {
  // After signing in with Google, the hash contains the session.
  if (location.hash.includes('access_token')) return 'today';
  return location.hash.replace('#', '').split('?')[0] || 'today';
}

function report(message: string, file: string, line: number): void {
  const key = message.slice(0, longestMessage);
  if (reported.has(key) || reported.size >= mostReports) return;
  reported.add(key);
  const fileName = file.split('?')[0]?.split('/').at(-1);
  logEvent('app_error', {
    message: cutText(scrubMessage(message), longestMessage) || 'Unknown error',
    where: fileName ? `${fileName}:${line}` : '',
    page: pageInAddress(),
    build: buildConfig.builtAt,
  });
}

/** The file and line of an error: the first place in its stack. */
function placeInStack(stack: string): { file: string; line: number } {
  const [, file = '', line = 0] = /\(([^()\n]+):(\d+):\d+\)/.exec(stack) ?? [];
  return { file, line: Number(line) };
}

/** Reports errors that nothing else has caught to the developers. */
export function captureErrors(): void {
  addEventListener('error', ({ message, filename, lineno }) => {
    if (message) report(message, filename, lineno);
  });
  addEventListener('unhandledrejection', ({ reason }) => {
    const message = typeof reason === 'string' ? reason : reason?.message;
    const { file, line } = placeInStack(String(reason?.stack ?? ''));
    report(String(message || 'Unhandled promise rejection'), file, line);
  });
}
