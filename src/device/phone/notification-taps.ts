import { remindersPlugin } from './reminders-plugin.ts';

let isListening = false;
let route: ((url: string) => void) | undefined;
let waiting: string | undefined;

function follow(url: string): void {
  if (route) route(url);
  else waiting = url;
}

/** Starts listening for taps on notifications and widgets. The last tap is kept until there is a router. */
export function listenNotificationTaps(): void {
  if (isListening) return;
  try {
    const plugin = remindersPlugin();
    plugin?.addListener('tap', ({ url }) => follow(typeof url === 'string' ? url : ''));
    isListening = plugin !== undefined;
  } catch {
    // The application opens anyway, just not at the tapped item.
  }
}

/** Sets the function that opens the address of a tap. */
export function setTapRouter(router: (url: string) => void): void {
  route = router;
  const url = waiting;
  waiting = undefined;
  if (url !== undefined) router(url);
}
