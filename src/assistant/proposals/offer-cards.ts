import './offer-cards.css';
import { takeChangeBack } from '#assistant/changes/change-event.ts';
import type { AssistantMessage } from '#cloud/assistant/chat-answers.ts';
import { SignalSet } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { ownSignal } from '#foundation/ui/parts.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { describeProposal } from '#plan/assistant/describe-proposal.ts';
import { addedStep, offerWords } from '#plan/assistant/offer-words.ts';
import type { AssistantProposal } from '#plan/assistant/proposals.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { applyProposal } from './apply-proposal.ts';
import { takeEventBack } from './event-write.ts';
import { proposalDone } from './made-already.ts';

/** With this many proposals, an answer shows them as compact rows. */
const compactFrom = 6;

/** The answer to which the proposals belong. */
type Answer = Pick<AssistantMessage, 'id' | 'created_at'>;

/**
 * A name for the card of each proposal, which stays the same through redraws. Several proposals can have the same
 * title, so the names are numbered.
 */
function recordsOf(group: readonly AssistantProposal[]): ReadonlyMap<AssistantProposal, string> {
  const counts = new Map<string, number>();
  const recordOf = (item: AssistantProposal): string => {
    const what = 'targetId' in item ? item.targetId : item.title;
    const name = [offerWords(item).kind, what, ...('patch' in item ? Object.keys(item.patch) : [])].join(' ');
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return `offer:${name} ${count}`;
  };
  return new Map(group.map((item) => [item, recordOf(item)]));
}

/** What the person has done with the proposals of an answer, as long as they are shown. */
class Answered {
  /** The names of the dismissed cards. */
  readonly leftOut = new SignalSet<string>();
  readonly agreed = new Set<AssistantProposal>();
  /** The proposals as they were drawn last. The next drawing keeps their order. */
  standing: readonly AssistantProposal[] = [];
}

/** The cards for the proposals of one answer. */
class OfferCards {
  readonly #store: PlanStore;
  readonly #answer: Answer;
  readonly #answered: Answered;
  readonly #group: readonly AssistantProposal[];
  readonly #records: ReadonlyMap<AssistantProposal, string>;
  readonly #isCompact: boolean;

  constructor(store: PlanStore, group: readonly AssistantProposal[], answer: Answer, answered: Answered) {
    this.#store = store;
    this.#answer = answer;
    this.#answered = answered;
    this.#group = this.#withAgreed(group);
    this.#records = recordsOf(this.#group);
    this.#isCompact = this.#group.length >= compactFrom;
    answered.standing = this.#group;
  }

  /**
   * The current proposals of the answer, together with the accepted ones. After a deletion or change, its proposal is
   * no longer valid. Without its card, the other cards would move under the person's finger.
   */
  #withAgreed(group: readonly AssistantProposal[]): AssistantProposal[] {
    const { standing, agreed } = this.#answered;
    const rest = [...group];
    const records = recordsOf(group);
    const before = recordsOf(standing);
    const kept = standing.flatMap((item) => {
      const at = rest.findIndex((other) => records.get(other) === before.get(item));
      if (at >= 0) return rest.splice(at, 1);
      return agreed.has(item) && this.#isDone(item, standing) ? item : [];
    });
    return [...kept, ...rest];
  }

  #recordOf(item: AssistantProposal): string {
    return this.#records.get(item) ?? '';
  }

  #isDone(item: AssistantProposal, group = this.#group): boolean {
    return proposalDone(this.#store, item, { at: this.#answer.created_at, group });
  }

  draw(): HTMLElement {
    const isWanted = (item: AssistantProposal) => !this.#answered.leftOut.has(this.#recordOf(item));
    const shown = this.#group.filter(isWanted);
    const open = shown.filter((item) => !this.#isDone(item));
    // A deletion is only ever pressed by itself.
    const addable = open.filter(({ type }) => type !== 'delete');
    const hasMany = addable.length > 1;
    return makeDiv(
      this.#isCompact ? 'coach-offers is-compact' : 'coach-offers',
      shown.map((item) => this.#card(item, open.includes(item) && this.#controls(item, !hasMany))),
      hasMany &&
        makeButton(
          'mini-btn is-main coach-offer-all',
          // Some may have been left out since this was drawn.
          () => this.#apply(addable.filter(isWanted), addedStep),
          `Add all (${addable.length})`,
        ),
    );
  }

  /** A card with its buttons, or with the result if there are none. */
  #card(item: AssistantProposal, controls: HTMLElement[] | false): HTMLElement {
    const { kind, result } = offerWords(item);
    const detail =
      item.type === 'change' ? item.lines : [describeProposal(this.#store.data, item, this.#group)];
    const marks = [
      item.type === 'change' && 'is-change',
      this.#isCompact && 'is-row',
      !controls && 'is-done',
    ];
    return buildElement(
      'div',
      {
        class: ['coach-offer', ...marks].filter(Boolean).join(' '),
        role: 'group',
        ariaLabel: `${kind}: ${item.title}`,
        dataset: { record: this.#recordOf(item) },
      },
      makeDiv(
        'coach-offer-text',
        makeSpan('coach-offer-kind', kind),
        makeSpan('coach-offer-title', item.title),
        detail.map((line) => line !== '' && makeSpan('coach-offer-detail', line)),
      ),
      makeDiv(
        'coach-offer-acts wrap-row',
        controls || makeSpan('coach-offer-result', buildIcon(iconPaths.check, 14), result),
      ),
    );
  }

  #controls(item: AssistantProposal, isMain: boolean): HTMLElement[] {
    const { button, step } = offerWords(item);
    const act = makeButton('mini-btn', () => this.#apply([item], step), button);
    if (item.type === 'delete') act.classList.add('is-danger');
    else act.classList.toggle('is-main', isMain);
    const leaveOut = () => {
      this.#answered.leftOut.add(this.#recordOf(item));
    };
    if (!this.#isCompact) return [act, makeButton('text-btn', leaveOut, 'No thanks')];
    const no = makeButton('icon-btn', leaveOut, '×');
    no.title = no.ariaLabel = 'Leave this one out';
    return [act, no];
  }

  /** Applies some proposals as one undo step. */
  #apply(items: readonly AssistantProposal[], step: string): void {
    const store = this.#store;
    store.batch(step, () => {
      // A proposal may have been applied already, because another one refers to it.
      for (const item of items) if (!this.#isDone(item)) applyProposal(store, item, this.#group);
    });
    const done = items.filter((item) => this.#isDone(item));
    for (const item of done) this.#answered.agreed.add(item);
    const [first] = done;
    if (first) {
      const verb = first.type === 'change' ? 'Changed' : offerWords(first).result;
      const what =
        done.length > 1 ? `Added ${plural(done.length, 'suggestion')}` : `${verb} “${first.title}”`;
      // The toast has to be created before the next redraw. A redraw may tidy up the plan, and then a step that has
      // changed nothing in it is gone.
      undoToast(store, what, () => {
        // Undoing a step of the plan doesn't change Google Calendar.
        for (const item of done) {
          if (item.type === 'event') void takeEventBack(store, item);
          else if (item.type === 'change') void takeChangeBack(store, item);
        }
      });
    } else if (store.data.pillars.length === 0 && items.some(({ type }) => type === 'goal')) {
      showPlainToast('A goal needs a pillar, and there is none yet. Add a pillar first.');
    }
  }
}

/** The cards for the proposals of an answer. */
export function renderOfferCards(
  store: PlanStore,
  group: readonly AssistantProposal[],
  answer: Answer,
): HTMLElement {
  const answered = ownSignal('answered', new Answered()).value;
  return new OfferCards(store, group, answer, answered).draw();
}
