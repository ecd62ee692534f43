import { beforeEach } from 'vitest';

// The browser takes a while to go back. A test can press Back again before it has arrived, which no person would do,
// and would leave the page on which the tests run. So the second press waits for the first.
const goBack = history.back.bind(history);
let isOnItsWay = false;
const arrival = () =>
  new Promise((arrived) => addEventListener('popstate', arrived, { capture: true, once: true }));

history.back = () => {
  if (isOnItsWay) {
    void arrival().then(() => history.back());
    return;
  }
  isOnItsWay = true;
  goBack();
};
addEventListener(
  'popstate',
  () => {
    isOnItsWay = false;
  },
  true,
);

// When a test closes something, the browser goes back one turn later. That would change the address in the next test.
const { setTimeout } = window;
beforeEach(async () => {
  await new Promise((done) => setTimeout(done));
  while (isOnItsWay) await arrival();
});
