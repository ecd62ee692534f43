import type { Attachment, ItemLink, Photo } from '#foundation/basic-types.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { ActorRef, Comment, HistoryEntry } from '#plan/document/history-types.ts';
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import type { SchedulingPreference } from '#plan/document/task-types.ts';
import {
  all,
  clock,
  either,
  flag,
  id,
  type Kind,
  listOf,
  moment,
  number,
  oneOf,
  orNull,
  record,
  shallow,
  text,
  vital,
  words,
} from './field-kinds.ts';

// Parts that several kinds of record have.

export const impact = oneOf('medium', 'high', 'low');

export const link = record<ItemLink>(
  { kind: vital(oneOf('goal', 'note', 'notebook', 'list', 'pillar', 'calendar')), id: vital(text) },
  {},
);

export const photo = record<Photo>({}, all(text, 'url', 'imageId'));

export const attachment = record<Attachment>(
  { id, imageId: vital(text), name: words, type: text, size: number, addedAt: moment },
  {},
);

const actor = record<ActorRef>({ name: words }, all(text, 'uid', 'email', 'ai'));

export const comment = record<Comment>(
  { id, at: moment, by: actor, text: words },
  { mentions: listOf(text), ...all(moment, 'editedAt', 'deletedAt') },
);

export const historyEntry = record<HistoryEntry>(
  {
    id,
    at: moment,
    by: actor,
    what: words,
    how: oneOf('changed', 'created', 'set', 'cleared', 'edited', 'Marked done', 'Marked not done'),
  },
  { field: text, ...all(words, 'from', 'to') },
);

export const weekday = number;

export const schedulingPreference = record<SchedulingPreference>(
  {
    windows: listOf(
      record<SchedulingPreference['windows'][number]>(
        { days: listOf(weekday), ...all(clock, 'from', 'to') },
        { rank: oneOf('preferred', 'ok') },
      ),
    ),
  },
  { strict: flag },
);

const ruleValue: Kind<NonNullable<RuleCondition['value']> | null> = {
  read: (value) =>
    typeof value === 'number' ? number.read(value) : orNull(either(listOf(text), text)).read(value),
};

const condition = record<RuleCondition>({ id, field: vital(text), op: text }, { value: ruleValue });

/** A rule of a group, which may be a group itself. */
const rule: Kind<RuleGroup | RuleCondition> = {
  read: (value) => (isPlainObject(value) && 'rules' in value ? group : condition).read(value),
};

const group: Kind<RuleGroup> = record<RuleGroup>(
  { id, match: oneOf('all', 'any'), rules: listOf(rule) },
  { not: flag },
);

export const ruleGroup: Kind<RuleGroup> = { ...group, read: (value) => group.read(shallow.read(value)) };
