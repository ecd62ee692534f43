// The browser takes a while to go back. Who presses Back again meanwhile, as only a test is quick enough to do, would
// leave the page on which the tests run: the second press waits until the first has arrived.
const goBack = history.back.bind(history);
let isOnItsWay = false;

history.back = () => {
  if (isOnItsWay) {
    addEventListener('popstate', () => setTimeout(() => history.back()), { capture: true, once: true });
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
