// Sharing as the rest of the application knows it. Its screens load ahead of their use.
import './people-to-mention.ts';
