/** For what is wider than the chat, which not every browser lets the keyboard scroll by itself. */
export const scrollsByKeyboard = { tabIndex: 0 };
