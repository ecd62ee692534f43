const readyWithinMs = 5_000;

let registration: Promise<ServiceWorkerRegistration | undefined> | undefined;

async function register(): Promise<ServiceWorkerRegistration | undefined> {
  if (!isSecureContext || !('serviceWorker' in navigator)) return undefined;
  try {
    return await navigator.serviceWorker.register('/sw.js', { scope: '/' });
  } catch {
    return undefined;
  }
}

/**
 * The service worker of the page. It is registered on the first call. Undefined if the browser doesn't support or allow
 * it.
 */
export function registerServiceWorker(): Promise<ServiceWorkerRegistration | undefined> {
  registration ??= register();
  return registration;
}

/** The service worker after it has started. Undefined if that takes too long. */
export async function waitForServiceWorker(
  timeoutMs = readyWithinMs,
): Promise<ServiceWorkerRegistration | undefined> {
  if (!('serviceWorker' in navigator)) return undefined;
  const late = new Promise<undefined>((resolve) => setTimeout(resolve, timeoutMs));
  const ready = registerServiceWorker().then((found) => found && navigator.serviceWorker.ready);
  return Promise.race([ready, late]);
}
