const patienceMs = 15_000;

/** Asks an address outside, for no longer than a person would wait. */
export function askOutside(address: string, headers: Record<string, string> = {}): Promise<Response> {
  return fetch(address, { headers, signal: AbortSignal.timeout(patienceMs) });
}

/** Asks a service outside for data; nothing when it is slow, dead, or answers something else. */
export async function askForJson(address: string): Promise<unknown> {
  try {
    const response = await askOutside(address);
    return response.ok ? await response.json() : undefined;
  } catch {
    return undefined;
  }
}
