import type { Page } from "@playwright/test";
import type { ChatArchiveOperations } from "../../src/common/operations/chat-archive-operations.ts";
import type { ProjectFileOperations } from "../../src/common/operations/project-file-operations.ts";
import type { StudioOperations } from "../../src/common/operations/studio-operations.ts";
import type { VoiceOperations } from "../../src/common/operations/voice-operations.ts";

type Operations = ChatArchiveOperations & ProjectFileOperations & StudioOperations & VoiceOperations;

/** Calls an operation of the host from a page of the studio, past its services: for what they would take hours to store. */
export async function callHost<Name extends keyof Operations>(
  page: Page,
  name: Name,
  ...args: Parameters<Operations[Name]>
): Promise<void> {
  await untilHostKnows(page);
  const message = JSON.stringify({ call: 1, name, args });
  await page.evaluate(async (text) => {
    const socket = new WebSocket(`ws://${location.host}/socket?window=test`, localStorage["daravor_host_pass"]);
    const message = (part: string) => new Promise<void>((resolve) => (socket.onmessage = ({ data }) => String(data).includes(part) && resolve()));
    await message('"hello"');
    socket.send(text);
    await message('"reply":1');
    socket.close();
  }, message);
}

/** Before the page has its pass, the host refuses any socket. */
export async function untilHostKnows(page: Page): Promise<void> {
  await page.waitForFunction(() => "daravor_host_pass" in localStorage);
}
