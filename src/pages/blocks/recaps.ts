import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { registerBlockKinds } from '#pages/block-kinds.ts';
import { dueRecaps } from '#plan/planning/recaps.ts';

registerBlockKinds({
  recaps: {
    draw({ store, host }) {
      return makeDiv(
        'dash-list',
        dueRecaps(store.data).map(({ name, cadence }) =>
          makeButton(
            'dash-line',
            () => host?.go('recaps'),
            makeSpan('dash-line-name', name),
            makeSpan('dash-line-note', `${cadence} · due now`),
          ),
        ),
      );
    },
  },
});
