// Not built yet.
export async function runChatTurn(_text: string): Promise<string> {
  return "";
}
