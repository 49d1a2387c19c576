/* What a chat is called on the owner's computer, and on the device from which he writes in it. */

const devicesChat = "session_device_";
/** So begins what a phone calls a chat that it has from here. */
const chatFromHere = "home_";

export function isChatOfDevice(id: string): boolean {
  return id.startsWith(devicesChat);
}

export function nameChatFromHere(id: string): string {
  return chatFromHere + id;
}

/** A device's chats are its own: the owner's screen stays as he has left it. */
export function chatOfDevice(deviceId: string, chatId = ""): string {
  return chatId.startsWith(chatFromHere) ? chatId.slice(chatFromHere.length) : `${devicesChat}${deviceId}_${chatId}`;
}

/** For a phone, which doesn't know by which id its computer has let it in. */
export function isSameChat(idAtHome: string, idOnPhone: string): boolean {
  return idAtHome === chatOfDevice("", idOnPhone) || (idOnPhone !== "" && isChatOfDevice(idAtHome) && idAtHome.endsWith(`_${idOnPhone}`));
}
