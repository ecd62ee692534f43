import { remindersPlugin } from './reminders-plugin.ts';

let isListening = false;
let route: ((url: string) => void) | undefined;
let waiting: string | undefined;

function follow(url: string): void {
  if (route) route(url);
  else waiting = url;
}

/** Begins to follow the notifications and widgets that are tapped; the last tap waits for the router. */
export function listenNotificationTaps(): void {
  if (isListening) return;
  try {
    const plugin = remindersPlugin();
    plugin?.addListener('tap', ({ url }) => follow(typeof url === 'string' ? url : ''));
    isListening = plugin !== undefined;
  } catch {
    // The application opens all the same.
  }
}

/** Names what leads to where a tap asks to go. */
export function setTapRouter(router: (url: string) => void): void {
  route = router;
  const url = waiting;
  waiting = undefined;
  if (url !== undefined) router(url);
}
