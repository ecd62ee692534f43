// Every form of the page makes one change to the account. The form itself says where and how it is sent, and the body
// is what was typed.

/** @param {string} start */
const hourFrom = (start) => {
  const timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone;
  const at = (/** @type {number} */ hours) => ({
    dateTime: new Date(Date.parse(start) + hours * 3_600_000).toISOString(),
    timeZone,
  });
  return { start: at(0), end: at(1) };
};

addEventListener('submit', async (event) => {
  event.preventDefault();
  const form = /** @type {HTMLFormElement} */ (event.target);
  const { start, ...typed } = Object.fromEntries(new FormData(form));
  const answer = await fetch(`/stand-in/google/${form.dataset.path}`, {
    method: form.dataset.method ?? 'POST',
    headers: { 'content-type': 'application/json', 'google-account': form.dataset.account ?? '' },
    body: JSON.stringify({ ...typed, ...(start && hourFrom(String(start))) }),
  });
  if (answer.ok) location.reload();
  else alert((await answer.json()).error?.message);
});
