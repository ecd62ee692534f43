import { refusedPlacesKey, refusedWordsKey } from '#cloud/sharing/share-storage.ts';
import type { UnsentChange } from '#cloud/sharing/unsent-changes.ts';
import { type LostWords, type PlacedWords, typedTexts } from '#cloud/sharing/written-words.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { cutText } from '#foundation/text.ts';
import { afterNextToast, afterToasts, choicesToast } from '#foundation/ui/toasts.ts';

const shownLength = 60;

const keptWords = (): string[] => readStoredJson<string[]>(refusedWordsKey) ?? [];

/** For texts that the person went on writing while they were offered: what they have become. */
const laterVersions = new Map<string, string>();

/** Why texts couldn't be saved, as far as this page knows. */
const reasons = new Map<string, string>();

/** A text that was offered, as the person has written it in the end. */
function newest(words: string): string {
  const kept = keptWords();
  const next = kept.includes(words) ? undefined : laterVersions.get(words);
  return next === undefined ? words : newest(next);
}

function drop(words: string): void {
  const kept = keptWords();
  const at = kept.indexOf(words);
  if (at >= 0) writeStoredJson(refusedWordsKey, kept.toSpliced(at, 1));
}

async function copy(words: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(words);
    drop(words);
  } catch {
    // If copying fails, the text is offered again.
  }
}

let isShown = false;

/** Removes the offer that is on the screen, if it is over for its text. */
let hideOffer: (isOver: (words: string) => boolean) => void = () => {};

// The person may have copied the text in another tab, or it is in its place again, which only the tab that syncs knows.
addEventListener('storage', ({ key }) => {
  if (key === refusedWordsKey) hideOffer((words) => !keptWords().includes(words));
});

/** Shows the first text that couldn't be saved. After the person has copied or discarded it, the next one follows. */
export function showRefusedWords(): void {
  const [words, ...others] = keptWords();
  if (words === undefined || isShown) return;
  isShown = true;
  const goOn = () => {
    isShown = false;
    afterNextToast(showRefusedWords);
  };
  const more = others.length > 0 ? ` and ${others.length} more` : '';
  const beginning = words.length > shownLength ? `${cutText(words, shownLength).trimEnd()}…` : words;
  const hide = choicesToast(
    [`Not saved: “${beginning}”${more}`, reasons.get(words)].filter(Boolean).join('\n'),
    [
      { label: 'Copy', run: () => void copy(newest(words)).then(goOn) },
      {
        label: 'Drop',
        run: () => {
          drop(newest(words));
          goOn();
        },
      },
    ],
    Number.POSITIVE_INFINITY,
    goOn,
  );
  hideOffer = (isOver) => {
    if (!isShown || !isOver(newest(words))) return;
    hide();
    goOn();
  };
}

/**
 * Tells the person that a text couldn't be saved. It is kept on the device until they have copied or discarded it, in
 * place of an earlier version of it. Several tabs can offer the same text.
 */
export function offerUnsavedText(words: string, earlier?: string, reason = ''): void {
  reasons.set(words, reason);
  const kept = keptWords();
  const at = earlier === undefined ? -1 : kept.indexOf(earlier);
  writeStoredJson(refusedWordsKey, at < 0 ? [...new Set([...kept, words])] : kept.with(at, words));
  if (earlier !== undefined) laterVersions.set(earlier, words);
  laterVersions.delete(words);
  afterToasts(showRefusedWords);
}

/** Ends the offer of a text that was saved after all. */
export function endOffer(words: string): void {
  hideOffer((shown) => shown === words);
  drop(words);
}

interface PlacedOffer extends PlacedWords {
  words: string;
}

/**
 * What is offered of each shared task or page. It is read from the device, because another tab can have offered it, and
 * what it was in can be restored much later.
 */
function placedOffers(): Map<string, PlacedOffer> {
  const stored = readStoredJson<Record<string, PlacedOffer>>(refusedPlacesKey) ?? {};
  const kept = keptWords();
  return new Map(Object.entries(stored).filter(([, { words }]) => kept.includes(words)));
}

/**
 * Offers what the person has written in a shared task or page, as one text. While they go on writing there, it takes
 * the place of what was offered before.
 */
export function offerLostWords({ shareId, recordId, texts, reason }: LostWords): void {
  const place = `${shareId} ${recordId}`;
  const offers = placedOffers();
  const earlier = recordId ? offers.get(place) : undefined;
  const all = { ...earlier?.texts, ...texts };
  const words = Object.values(all)
    .filter((text) => text.trim())
    .join('\n');
  if (!words) return;
  offerUnsavedText(words, earlier?.words, reason);
  offers.set(place, { shareId, recordId, words, texts: all });
  writeStoredJson(refusedPlacesKey, Object.fromEntries(offers));
}

/**
 * Returns the text of a change that a share has refused, because others were faster or the person has lost the right.
 */
export function offerRefusedWords(unsent: UnsentChange, reason: string): void {
  offerLostWords({ ...unsent, texts: typedTexts(unsent), reason });
}

/** Ends the offer of a text that was saved in its place after all, because somebody has restored that. */
export function takeBackOffer(unsent: UnsentChange): void {
  const last = placedOffers().get(`${unsent.shareId} ${unsent.recordId}`);
  const saved = typedTexts(unsent);
  if (last && Object.entries(last.texts).every(([field, text]) => saved[field]?.includes(text))) {
    endOffer(last.words);
  }
}

/** Ends the offers of texts that are where they were written, because somebody has restored what they were in. */
export function endOffersInPlace(isInPlace: (written: PlacedWords) => boolean): void {
  for (const offer of placedOffers().values()) {
    if (isInPlace(offer)) endOffer(offer.words);
  }
}
