/** Whether this is Safari, for what only it does in another way, and no other question would tell. */
export const isSafari = typeof CSS !== 'undefined' && !CSS.supports('overflow-anchor', 'none');
