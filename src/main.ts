import './rooms.ts';
import { startApp } from '#shell/start.ts';

void startApp();
