/** The record that a usage event is about. */
export interface UsageSubject {
  type: string;
  id: string;
}

export type UsageProperties = Readonly<Record<string, unknown>>;
export type AnalyticsSink = (name: string, properties?: UsageProperties) => void;
export type EventLogSink = (name: string, properties?: UsageProperties, subject?: UsageSubject) => void;

let analyticsSink: AnalyticsSink | undefined;
let eventLogSink: EventLogSink | undefined;

/** Sets where the site's own analytics go. */
export function setAnalyticsSink(sink: AnalyticsSink | undefined): void {
  analyticsSink = sink;
}

/** Sets where the product's event log goes. */
export function setEventLogSink(sink: EventLogSink | undefined): void {
  eventLogSink = sink;
}

/** Records an event in the event log only. */
export function logEvent(name: string, properties?: UsageProperties, subject?: UsageSubject): void {
  try {
    eventLogSink?.(name, properties, subject);
  } catch {
    // A failure to record usage must never disturb the person.
  }
}

/** Records an event in the site's analytics and in the event log. */
export function trackEvent(name: string, properties?: UsageProperties, subject?: UsageSubject): void {
  try {
    analyticsSink?.(name, properties);
  } catch {
    // The event log still gets it.
  }
  logEvent(name, properties, subject);
}
