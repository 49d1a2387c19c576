import { observable } from "#platform/state/observable.ts";

/** On a phone: its chats in which its computer has answered since the owner looked at them. */
export const answeredAtHome = observable<readonly string[]>([]);

export function noteAnswered(chatId: string): void {
  answeredAtHome.update((chats) => (chats.includes(chatId) ? chats : [...chats, chatId]));
}

export function noteRead(chatId: string): void {
  answeredAtHome.update((chats) => (chats.includes(chatId) ? chats.filter((id) => id !== chatId) : chats));
}
