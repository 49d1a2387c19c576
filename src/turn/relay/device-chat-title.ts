/** In the list of chats, it tells from which device the owner has written. */
export function chatTitleOfDevice(device: string, topic: string): string {
  return `📱 ${device}: ${topic}`;
}

/** On that device, its own name says nothing. */
export function topicOfChat(title: string): string {
  return title.replace(/^📱 [^:]+: /u, "");
}
