const patienceMs = 15_000;

/** Requests an address of another service, with a timeout. */
export function askOutside(address: string, headers: Record<string, string> = {}): Promise<Response> {
  return fetch(address, { headers, signal: AbortSignal.timeout(patienceMs) });
}

/** Requests JSON from another service. Undefined if it is slow or unreachable, or if its answer is no JSON. */
export async function askForJson(address: string): Promise<unknown> {
  try {
    const response = await askOutside(address);
    return response.ok ? await response.json() : undefined;
  } catch {
    return undefined;
  }
}
