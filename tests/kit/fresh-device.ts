// Test files follow one another in a browser: each begins on a device that has kept nothing.
localStorage.clear();
