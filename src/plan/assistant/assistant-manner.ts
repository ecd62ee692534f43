import { cutText } from '#foundation/text.ts';
import type { CoachPrefs } from '#plan/document/settings-types.ts';

/** The longest name that the Assistant can be given. */
export const assistantNameMax = 30;

/** The longest instructions that it can be given. */
export const assistantInstructionsMax = 500;

/** The instructions that it follows until the person has written their own. */
export const usualInstructions =
  'Be a helpful and supportive coach in helping me manage my Orvane environment.';

/** The tones in which it can speak. */
export const assistantTones = [
  { id: 'gentle', label: 'Gentle' },
  { id: 'balanced', label: 'Balanced' },
  { id: 'direct', label: 'Direct' },
] as const;

/** The lengths that its answers can have. */
export const replyLengths = [
  { id: 'short', label: 'Short' },
  { id: 'normal', label: 'Normal' },
  { id: 'detailed', label: 'Detailed' },
] as const;

/** A typed name in the form in which it is stored: one line without angle brackets. */
export function cleanAssistantName(text: unknown): string {
  if (typeof text !== 'string') return '';
  return cutText(text.replace(/[\r\n<>]+/g, ' ').trim(), assistantNameMax);
}

export function assistantToneOf(coach: CoachPrefs | undefined): (typeof assistantTones)[number]['id'] {
  return assistantTones.find(({ id }) => id === coach?.tone)?.id ?? 'balanced';
}

export function replyLengthOf(coach: CoachPrefs | undefined): (typeof replyLengths)[number]['id'] {
  return replyLengths.find(({ id }) => id === coach?.length)?.id ?? 'normal';
}
