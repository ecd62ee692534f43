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

/** The page's service worker, registered on the first call; none where the browser has none or refuses it. */
export function registerServiceWorker(): Promise<ServiceWorkerRegistration | undefined> {
  registration ??= register();
  return registration;
}

/** The service worker once it runs; none when that takes too long. */
export async function waitForServiceWorker(
  timeoutMs = readyWithinMs,
): Promise<ServiceWorkerRegistration | undefined> {
  if (!('serviceWorker' in navigator)) return undefined;
  const late = new Promise<undefined>((resolve) => setTimeout(resolve, timeoutMs));
  const ready = registerServiceWorker().then((found) => found && navigator.serviceWorker.ready);
  return Promise.race([ready, late]);
}
