// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { saveHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { requestContext } from "#platform/ports.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { runChatTurn } from "../run-chat-turn.ts";

// No other device is worked on from this phone.
vi.mock("#devices/fleet/remote/kept-control.ts", () => ({ whenControlStands: async () => {} }));

const home = "http://192.168.1.20:47821";
const calls = vi.fn<(path: string) => void>();
const events = (...lines: object[]) => lines.map((line) => `data: ${JSON.stringify(line)}\n\n`).join("");
const gemini = events({ candidates: [{ content: { parts: [{ text: "Three, says Gemini." }] }, finishReason: "STOP" }] });

/** The computer writes this, and then ends as it should or breaks off. */
let fromHome: { text: string; isWhole: boolean };

requestContext.fill(async () => ({ systemPrompt: "You help.", dynamicContext: "", pinnedGoal: "", isContinuation: false }));

beforeEach(async () => {
  chatStore.updateSessions(() => [{ id: "here", title: "", botId: "", createdAt: 0, updatedAt: 0, messages: [], provider: "", model: "" }]);
  chatStore.setActiveSession("here");
  saveHomeBasePairing({
    fleetToken: "token-of-sixteen-characters", deviceId: "p", deviceName: "Phone", lanUrls: [home], tailscaleUrls: [], tunnelUrl: null,
    studio: { id: "pc", name: "PC", os: "linux", appVersion: "2.0.0" },
  });
  await updateSettings((settings) => ({
    ...settings, voiceEnabled: false, activeProvider: "local", strictLocalOnlyMode: false, providers: { ...settings.providers, gemini_byok: { ...settings.providers.gemini_byok, apiKey: "key" } },
  }));
  calls.mockClear();
  vi.stubGlobal("fetch", async (address: string | URL) => {
    const { pathname } = new URL(String(address), "http://phone.test");
    calls(pathname);
    if (pathname.endsWith("gpu-health")) return Response.json({ ok: true, ollamaOnline: true });
    const headers = { "content-type": "text/event-stream" };
    if (!pathname.endsWith("gpu-infer")) return new Response(gemini, { headers });
    const { text, isWhole } = fromHome;
    let hasWritten = false;
    return new Response(new ReadableStream({
      pull(controller) {
        if (hasWritten) return isWhole ? controller.close() : controller.error(new Error("gone"));
        hasWritten = true;
        controller.enqueue(new TextEncoder().encode(events({ textChunk: text }, ...(isWhole ? [{ done: true }] : []))));
      },
    }), { headers });
  });
});

it.each([
  ["answers", { text: "There are three.", isWhole: true }, false, "There are three.", false],
  ["breaks off, and Gemini answers anew", { text: "There are", isWhole: false }, false, "Three, says Gemini.", true],
  ["breaks off, and nothing may leave the network", { text: "There are", isWhole: false }, true, expect.stringContaining("Your computer at home gave no whole answer"), false],
])("the phone's computer %s", async (_case, written, strictLocalOnlyMode, answer, isCloudAsked) => {
  fromHome = written;
  await updateSettings((settings) => ({ ...settings, strictLocalOnlyMode }));
  await runChatTurn("How many?");
  const { content, error } = findSession("here")?.messages?.at(-1) ?? {};
  expect(error || content).toEqual(answer);
  expect(calls.mock.calls.flat().some((path) => path.endsWith("streamGenerateContent"))).toBe(isCloudAsked);
});
