import './main.css';
import { buildElement, setChildren } from '#foundation/ui/element.ts';
import { appIconUrl, applyTheme } from '#shell/themes.ts';

applyTheme(document.documentElement.dataset.theme);
const app = document.getElementById('app');
if (!app) throw new Error('#app not found');
setChildren(
  app,
  buildElement(
    'main',
    { class: 'start' },
    buildElement('img', { src: appIconUrl('classic'), alt: '', width: 72, height: 72 }),
    buildElement('h1', null, 'Orvane'),
  ),
);
