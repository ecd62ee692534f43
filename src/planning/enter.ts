// Planning, focus and review as the rest of the application knows them. Their screens load ahead of their use.
export {};
