/** Why the backend did not do what it was asked. */
export class SupabaseError extends Error {
  override readonly name = 'SupabaseError';
  /** The answer's HTTP status; 0 when there was no answer. */
  readonly status: number;
  /** Whether the backend could not be reached: trying again later may do. */
  readonly offline: boolean;
  /** The backend's own word for the failure. */
  readonly code?: string;

  constructor(message: string, status: number, code?: string) {
    super(message);
    this.status = status;
    this.offline = status === 0;
    if (code) this.code = code;
  }
}
