import { expect, test, vi } from "vitest";
import type { DevToolsSession } from "../browser/page-session.ts";
import { AgentInput } from "./agent-input.ts";

const clock = vi.hoisted(() => ({ now: 0 }));
vi.mock("node:timers/promises", () => ({ setTimeout: async (ms: number) => void (clock.now += ms) }));

test("a page that takes each key slowly gets the rest of a long text at once, in time for its step", async () => {
  vi.spyOn(performance, "now").mockImplementation(() => clock.now);
  let written = "";
  const send = async (_method: string, { text = "" }: { text?: string }) => {
    clock.now += 40;
    written += text.replace("\r", "\n");
  };
  const input = new AgentInput({ send, on: () => () => {} } as unknown as DevToolsSession, { isDialogOpen: false } as never, { lostPresses: 0 });
  const text = `${"The lamps are ready. ".repeat(40)}\nAna`;
  expect(await input.perform({ kind: "type", text, clearFirst: false, humanJitter: false, hasSoftBreaks: true })).toEqual({ ok: true });
  expect(written).toBe(text);
  expect(clock.now).toBeLessThan(15_000);
});
