/*
 * Turns a call by name into one SQL query, or into a 404 if the catalog has no procedure that
 * fits. Names and types in the SQL come from the catalog, while the values stay in the JSON body,
 * which is passed as the only parameter.
 */
import type { Catalog } from './catalog.ts';
import { type Call, Refusal, readJson } from './exchange.ts';
import { answerLimit, type Query } from './table-query.ts';

/** A call of a procedure as SQL. Its arguments are matched by name with what the schema declares. */
export function procedureQuery(catalog: Catalog, name: string, call: Call): Query {
  const procedure = catalog.procedures.get(name);
  const given = Object.keys(readJson(call));
  const known = procedure?.parameters.filter((parameter) => given.includes(parameter.name)) ?? [];
  const missing = procedure?.parameters.some(({ name, optional }) => !optional && !given.includes(name));
  // Fewer known than given names means that an argument was sent which the procedure doesn't
  // declare.
  if (!procedure || missing || known.length < given.length) throw unknownProcedure(name, given);

  // Optional arguments that were not sent are left out, so the database uses their defaults.
  const named = known.map((parameter) => `"${parameter.name}" => sent."${parameter.name}"`).join(', ');
  const types = known.map((parameter) => `"${parameter.name}" ${parameter.type}`).join(', ');
  const sent = known.length > 0 ? `json_to_record($1::json) as sent (${types}), ` : '';
  const results = `from ${sent}public."${name}"(${named}) as result`;
  const answers = procedure.result !== 'nothing';
  // The limit sits in the inner query because the outer one returns a single row. Without results,
  // `json_agg` gives null, which becomes an empty list.
  const texts = {
    nothing: `select ${results}`,
    value: `select to_json(result)::text as body ${results}`,
    rows: `select coalesce(json_agg(result), '[]')::text as body from (select result ${results} limit ${answerLimit}) sent`,
  };
  return {
    text: texts[procedure.result],
    values: known.length > 0 ? [call.body.toString('utf8')] : [],
    status: answers ? 200 : 204,
    answers,
  };
}

/** The answer that tells clients that the backend does not have a procedure. */
export function unknownProcedure(name: string, parameters: string[] = []): Refusal {
  return new Refusal(404, {
    code: 'PGRST202',
    message: `Could not find the function public.${name}(${parameters.join(', ')}) in the schema cache`,
  });
}
