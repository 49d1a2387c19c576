import { expect, it } from "vitest";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import type { ToldChat, ToldMessage } from "#devices/fleet/remote/chat-news.ts";
import { withToldMessages } from "./told-messages.ts";

const message = (id: string, content = id): ToldMessage => ({ id, role: id.endsWith("u") ? "user" : "assistant", content, timestamp: 1 });
const sent = [message("p1_ru"), message("r1_ra")];

function take(here: readonly ChatMessage[], order: string[], changed = order, awaited: string[] = []): ChatMessage[] {
  const told: ToldChat = { id: "chat", stamp: "", order, messages: changed.map((id) => message(id)) };
  return withToldMessages(here, told, { computer: "vm", awaited: new Set(awaited) });
}
const idsOf = (messages: readonly ChatMessage[]) => messages.map(({ id }) => id).join(" ");

it("shows each message once, where it stands on the computer, and keeps what is still to be sent", () => {
  const both = take(sent, ["p1_ru", "x1", "u2", "x2"]);
  expect(idsOf(both)).toBe("p1_ru r1_ra u2 x2");
  expect(both[1]?.content).toBe("### 🖥️ Remote Session Reply — vm\n\nx1");
  const unsent = [...both, message("p3_ru"), message("r3_ra")];
  expect(idsOf(take(unsent, ["p1_ru", "x1", "u2", "x2"], []))).toBe("p1_ru r1_ra u2 x2 p3_ru r3_ra");
  // The computer was at something else first.
  expect(idsOf(take(unsent, ["p1_ru", "x1", "u2", "x2", "u4", "x4", "p3_ru", "x3"], ["u4", "x4", "p3_ru", "x3"]))).toBe("p1_ru r1_ra u2 x2 u4 x4 p3_ru r3_ra");
  // It was asked again there, and begins later in what the computer still tells.
  expect(idsOf(take(both, ["u2", "x5"], ["x5"]))).toBe("p1_ru r1_ra u2 x5");
});

it("leaves the end of a reply to whoever waits for it here, and a chat alone that began before both had the same ids", () => {
  const streaming = [message("p1_ru"), { ...message("r1_ra"), isStreaming: true, liveStepStatus: "Reading" }];
  expect(take(streaming, ["p1_ru", "x1"], ["p1_ru", "x1"], ["r1_ra"])[1]).toMatchObject({ isStreaming: true, liveStepStatus: "Reading", content: expect.stringContaining("x1") });
  expect(take(sent, ["u0", "x0"])).toEqual(sent);
  expect(idsOf(take([], ["u0", "x0"]))).toBe("u0 x0");
  expect(idsOf(take(sent, ["u0", "x0", "p1_ru", "x1"]))).toBe("p1_ru r1_ra");
});

it("keeps what went wrong, and with it the way to go on, of a reply that the computer only knows as stopped", () => {
  const cutOff = [message("p1_ru"), { ...message("r1_ra", ""), error: "vm gave no answer" }];
  const told = { id: "chat", stamp: "", order: ["p1_ru", "x1"], messages: [{ ...message("x1", "I look."), isStopped: true }] };
  expect(withToldMessages(cutOff, told, { computer: "vm", awaited: new Set() })[1]).toMatchObject({ content: expect.stringContaining("I look."), error: "vm gave no answer", isStopped: undefined });
});
