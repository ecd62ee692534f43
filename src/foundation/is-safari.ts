/** Whether this is Safari, which lays pages out, and drags over them, in another way than the others. */
export const isSafari = typeof CSS !== 'undefined' && !CSS.supports('overflow-anchor', 'none');
