/*
 * Simulates the outside services of the application behind one request handler. Opening it
 * prepares the database, the sessions and two background senders, and merges the routes of the
 * other modules into one table. A request then passes a filter by path, a check that it comes from
 * this machine, a possible simulated fault and the key check before a route answers it. Errors on
 * this way end in one place that turns them into answers.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { accountServerRoutes } from './account-server.ts';
import { aiAppRoutes } from './ai-apps.ts';
import { announcementRoutes, keepSendingAnnouncements } from './announcements.ts';
import { assistantChatRoutes } from './assistant/assistant-chat.ts';
import { authRoutes } from './auth.ts';
import { calendarFeedRoutes } from './calendar-feeds/calendar-feed-routes.ts';
import { dataRoutes } from './data-api.ts';
import { openDatabase } from './database.ts';
import { type Answer, answerFrom, type Call, json, Refusal, readCall, sendAnswer } from './exchange.ts';
import { Faults, faultRoutes, faultyAnswer } from './faults.ts';
import { requireAccess } from './google/access.ts';
import { googleCalendarRoutes } from './google/calendar-api.ts';
import { googlePersonRoutes } from './google/person.ts';
import { googleLinkRoutes, googleSignInRoutes } from './google/sign-in.ts';
import { googleTasksRoutes } from './google/tasks-api.ts';
import { googleRoutes } from './google-sign-in.ts';
import { isLocalRequest } from './loopback.ts';
import { outboxRoutes, type Site } from './outbox.ts';
import { feedRoutes } from './outside/feeds.ts';
import { playerRoutes } from './outside/players.ts';
import { weatherRoutes } from './outside/weather.ts';
import { phoneRoutes } from './phones.ts';
import { pushServiceRoutes } from './push-services.ts';
import { Sessions } from './sessions.ts';
import { keepSendingNotices, shareMailRoutes } from './share-mail.ts';
import { standInKey } from './stand-in-key.ts';
import { storageRoutes } from './storage.ts';
import { twoStepRoutes } from './two-step.ts';

/** Everything outside the application, simulated on this machine. */
export interface StandIn {
  /** Answers the requests that are meant for the stand-in, and leaves all others to `next`. */
  handle(request: IncomingMessage, response: ServerResponse, next: () => void): void;
  /**
   * The same object that the fault routes use, so faults can be set up directly or over HTTP.
   */
  faults: Faults;
  close(): Promise<void>;
}

/**
 * The name has to end where a "/", ".", "?" or the end follows: "/outbox.json" belongs here,
 * "/apiary" does not.
 */
const answeredHere = /^\/(auth|rest|storage|functions|api|outside|stand-in|outbox)(?=[/.?]|$)/;
/**
 * The page for signing in with Google is left out, because a browser opens it by address or form
 * and cannot add the key as a header.
 */
const needsKey = /^\/(auth|rest|storage|functions)\/(?!v1\/authorize$)/;
/**
 * Simulated faults never hit these paths, so faults can still be controlled and mails read while
 * everything else fails.
 */
const neverFails = /^\/(stand-in|outbox)/;

/** The settings of a stand-in. */
export interface StandInOptions {
  /** The folder with its data. Without one, the data are lost when it closes. */
  folder?: string;
  /** The e-mail addresses of the administrators, in lower case. */
  administrators?: readonly string[];
}

export async function openStandIn({ folder, administrators = [] }: StandInOptions = {}): Promise<StandIn> {
  const database = await openDatabase(folder);
  // The list is replaced at each start, so somebody missing from the options loses the role even
  // if the folder is kept. An empty list leaves no administrators.
  await database.asHost(async (sql) => {
    await sql('delete from public.administrators');
    await sql('insert into public.administrators select distinct unnest($1::text[])', [administrators]);
  });
  const sessions = await Sessions.open(database);
  // The address is unknown until the first request arrives. The object is shared, so the sender
  // and the routes that hold it see the address once it is filled in.
  const site: Site = { address: undefined };
  const stopSending = [keepSendingAnnouncements(database, site), keepSendingNotices(database)];
  const faults = new Faults();
  // If two modules had the same route, the later one would win without a warning.
  const routes = {
    ...authRoutes(database, sessions),
    ...twoStepRoutes(database, sessions),
    ...googleRoutes(database, sessions),
    ...(await dataRoutes(database, sessions)),
    ...storageRoutes(database, sessions),
    ...accountServerRoutes(database, sessions),
    ...phoneRoutes(database, sessions),
    ...announcementRoutes(database, sessions, site),
    ...shareMailRoutes(database, sessions),
    ...calendarFeedRoutes(database),
    ...assistantChatRoutes(database, sessions),
    ...aiAppRoutes(database, sessions),
    ...outboxRoutes(database),
    ...googleSignInRoutes(database),
    ...googleLinkRoutes(database),
    ...googlePersonRoutes(database),
    ...googleCalendarRoutes(database, '/outside/googleCalendar', requireAccess),
    ...googleTasksRoutes(database, '/outside/googleTasks', requireAccess),
    ...faultRoutes(faults),
    ...pushServiceRoutes,
    ...feedRoutes,
    ...playerRoutes,
    ...weatherRoutes,
  };

  async function answer(call: Call): Promise<Answer> {
    // This comes before the search for a route, so without the key even an unknown path below
    // "/rest/" gets 401 and not 404.
    if (needsKey.test(call.path) && call.headers.apikey !== standInKey()) {
      throw new Refusal(401, { message: 'Invalid API key', msg: 'Invalid API key' });
    }
    return (await answerFrom(routes, call)) ?? json({ message: 'Nothing answers here.' }, 404);
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isLocalRequest(request)) throw new Refusal(403, { message: 'Only this machine is served.' });
    const address = request.url ?? '/';
    // The fault is taken after the check for this machine, so a request that is turned away does
    // not use one up.
    const fault = neverFails.test(address) ? undefined : faults.take(request.method ?? 'GET', address);
    // The connection ends before the request is read or carried out, so nothing changes in the
    // data.
    if (fault?.fault === 'no-answer') return breakOff(response);
    const call = await readCall(request);
    site.address = `http://${request.headers.host}/`;
    if (fault?.fault === 'slow') await wait(fault.delay ?? 3000);
    // A fault may bring its own answer, and then no route runs. Otherwise the request is carried
    // out as usual, also after the delay of a slow one.
    const given = (fault && faultyAnswer(fault, call)) ?? (await answer(call));
    // Here the work is already done and its changes stay, but the caller never hears of it. That
    // is the difference from "no-answer".
    if (fault?.fault === 'lost-answer') return breakOff(response);
    sendAnswer(response, given);
  }

  return {
    handle(request, response, next) {
      if (!answeredHere.test(request.url ?? '')) return next();
      // Nobody awaits serve(), so its errors have to be caught here. Without this, a refusal would
      // be an unhandled rejection and the request would hang.
      serve(request, response).catch((error) => sendAnswer(response, refuse(error)));
    },
    faults,
    async close() {
      // The senders use the database, so they have to stop before it closes.
      await Promise.all(stopSending.map((stop) => stop()));
      await database.close();
    },
  };
}

function refuse(error: unknown): Answer {
  // A refusal is a planned answer and keeps its own status and body. Anything else is logged and
  // answered with a general 500.
  if (error instanceof Refusal) return json(error.body, error.status);
  // The whole error would also show what was sent, including passwords.
  console.error('The stand-in failed:', error instanceof Error ? error.stack : error);
  return json({ message: 'Something went wrong.' }, 500);
}

/**
 * Breaks a connection off. If it just closes, browsers quietly repeat the request; if something invalid comes first,
 * they report an error.
 */
function breakOff(response: ServerResponse): void {
  // The socket is null if the connection is already gone, and then there is nothing to break off.
  response.socket?.end('no answer\r\n\r\n');
}
