/** How many messages a chat keeps; older ones go to the cold archive. */
export const warmWindow = 40;
/** How many stay after a finished task. */
export const warmTail = 8;
/** Characters of a request. */
export const capsuleIndexBudget = 900;
export const recallBlockBudget = 2400;
