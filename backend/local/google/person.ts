/*
 * Puts together the routes with which a person acts on their own account: the page, the calendar
 * and task routes under the page's path, and four actions of its own. The calendar and task routes
 * get asPerson, the same function by which the actions learn whose account is meant. The actions
 * allow or end the application's access, or clear the content.
 */
import { googleScopes } from '#plan/calendar/google-access.ts';
import type { Database, Sql } from '../database.ts';
import { type Call, json, type Routes } from '../exchange.ts';
import { expireAccess, forgetOrvane, giveAccess, makeLink } from './access.ts';
import { asPerson, keepContent } from './accounts.ts';
import { googleCalendarRoutes } from './calendar-api.ts';
import { emptyContent } from './first-content.ts';
import { personPage, personPageRoutes } from './person-page.ts';
import { googleTasksRoutes } from './tasks-api.ts';

/** What people do in Google's own pages. Simulated faults don't affect it. */
export function googlePersonRoutes(database: Database): Routes {
  // Finds the address from the call and does the work with the same sql, then sends the returned
  // object as JSON. Actions with nothing to tell therefore return {}.
  const doing = (work: (sql: Sql, address: string) => Promise<object>) => (call: Call) =>
    database.asHost(async (sql) => json(await work(sql, await asPerson(sql, call, ''))));
  return {
    ...personPageRoutes(database),
    ...googleCalendarRoutes(database, `${personPage}/calendar`, asPerson),
    ...googleTasksRoutes(database, `${personPage}/tasks`, asPerson),

    [`POST ${personPage}/allow-orvane`]: doing(async (sql, address) => {
      const scope = googleScopes.join(' ');
      return { link: await makeLink(sql, address, scope), ...(await giveAccess(sql, address, scope)) };
    }),
    [`POST ${personPage}/expire-access`]: doing(async (sql, address) => {
      await expireAccess(sql, address);
      return {};
    }),
    [`POST ${personPage}/forget-orvane`]: doing(async (sql, address) => {
      await forgetOrvane(sql, address);
      return {};
    }),
    [`POST ${personPage}/clear`]: doing(async (sql, address) => {
      await keepContent(sql, emptyContent(address));
      return {};
    }),
  };
}
