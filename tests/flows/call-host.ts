import type { Page } from "@playwright/test";
import type { ChatArchiveOperations } from "../../src/common/operations/chat-archive-operations.ts";

/** Calls an operation of the host from a page of the studio, past its services: for what they would take hours to store. */
export async function callHost<Name extends keyof ChatArchiveOperations>(
  page: Page,
  name: Name,
  ...args: Parameters<ChatArchiveOperations[Name]>
): Promise<void> {
  const message = JSON.stringify({ call: 1, name, args });
  await page.evaluate(async (text) => {
    const socket = new WebSocket(`ws://${location.host}/socket?window=test`, localStorage["daravor_host_pass"]);
    const nextMessage = () => new Promise((resolve) => (socket.onmessage = resolve));
    await nextMessage();
    socket.send(text);
    await nextMessage();
    socket.close();
  }, message);
}
