import './rooms.ts';
import { startApp } from './shell/start/start.ts';

void startApp();
