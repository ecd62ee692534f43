/** An error from a request to the backend. */
export class SupabaseError extends Error {
  override readonly name = 'SupabaseError';
  /** The HTTP status, or 0 if there was no answer. */
  readonly status: number;
  /** Whether the backend couldn't be reached, so that trying again later may work. */
  readonly offline: boolean;
  /** The backend's own code for the error. */
  readonly code?: string;

  constructor(message: string, status: number, code?: string) {
    super(message);
    this.status = status;
    this.offline = status === 0;
    if (code) this.code = code;
  }
}
