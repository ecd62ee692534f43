import './rooms.ts';

// What follows the entry: the whole application but what loads ahead of its use.
export { startApp } from './shell/start/start.ts';
