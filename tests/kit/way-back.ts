import { beforeEach } from 'vitest';

// The browser takes a while to go back. Who presses Back again meanwhile, as only a test is quick enough to do, would
// leave the page on which the tests run: the second press waits until the first has arrived.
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

// What the last test has closed goes back a turn later, which would change the address under the next one.
const { setTimeout } = window;
beforeEach(async () => {
  await new Promise((done) => setTimeout(done));
  while (isOnItsWay) await arrival();
});
