// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { ReplyAnnouncer } from "./ReplyAnnouncer.tsx";

// React expects this flag wherever act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("says each finished paragraph once, and nothing that was there before", async () => {
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  // Returns all paragraphs still in the region, so the expected lists below grow.
  const say = async (id: string, content: string, isStreaming = true) => {
    const message: ChatMessage = { id, role: "assistant", content, isStreaming, timestamp: 0 };
    await act(async () => root.render(<ReplyAnnouncer message={message} />));
    return [...document.querySelectorAll("p")].map((paragraph) => paragraph.textContent?.trim());
  };
  // A finished message at mount counts as told.
  expect(await say("a", "Old.", false)).toEqual([]);
  // "Tw" waits: while streaming, the text is read up to the last blank line.
  expect(await say("b", "One.\n\nTw")).toEqual(["One."]);
  expect(await say("b", "One.\n\nTwo.\n\nThr")).toEqual(["One.", "Two."]);
  // The next step of the agent begins with a text of its own.
  expect(await say("b", "There.\n\n")).toEqual(["One.", "Two.", "There."]);
  // No longer streaming, so the rest is read without a blank line. The link shrinks to its text,
  // and the closing asterisks become a second space.
  expect(await say("b", "There.\n\n**Four** [teas](http://tea.test/).", false)).toEqual(["One.", "Two.", "There.", "Four  teas."]);
  await act(async () => root.unmount());
});
