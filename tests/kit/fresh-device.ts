// Test files run one after the other in the same browser. Each of them begins on a device that has nothing stored.
localStorage.clear();
