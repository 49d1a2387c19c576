// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { startVoiceServices, type F5Form, type VoiceServices } from "../../../tests/world/speech/voice-services.ts";
import { elevenLabsPresetVoices } from "../catalogue/elevenlabs-voices.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { createVoiceEngine } from "../voice-parts.ts";
import { playRecording } from "../playback/play-recording.ts";
import { containsPersonalDataForTts } from "./personal-data-test.ts";

/**
 * Kept from before the stub, which calls it; through globalThis the stub would call itself.
 */
const { fetch } = globalThis;
let services: VoiceServices;
let engine: VoiceEngine;
let settings: AppSettings;
/**
 * What would have been played, in order: the status message of a rendered sentence, or the text
 * that the system's voice got.
 */
let heard: string[];

beforeEach(async () => {
  services = await startVoiceServices();
  // ElevenLabs has a fixed address, so its requests are turned to the local service here. The
  // other services take theirs from the settings below.
  vi.stubGlobal("fetch", (address: string, init: RequestInit) => fetch(address.replace("https://api.elevenlabs.io", services.address), init));
  const { providers } = defaultSettings;
  settings = {
    ...defaultSettings, elevenlabsApiKey: services.key, f5ttsUrl: `${services.address}/`, speechVerbosity: 5,
    providers: { ...providers, gemini_byok: { ...providers.gemini_byok, apiKey: services.key, baseUrl: services.address } },
  };
  heard = [];
  engine = createVoiceEngine();
  // Stands in for the loudspeaker. A sound of 20,000 bytes or less is noted as "nothing of", which
  // shows an empty or tiny rendering.
  engine.playAudioBlob = async ({ size }) => {
    heard.push(`${size > 20_000 ? "" : "nothing of "}${engine.pendingPlaybackMeta?.statusMessage}`);
    engine.commitPendingPlaybackStart();
  };
  engine.speakSentenceWithSystemPromise = async (text) => void heard.push(`system: ${text}`);
});
afterEach(async () => {
  vi.unstubAllGlobals();
  await services.close();
});

const paths = () => services.requests.map(({ path }) => path);

describe("a sentence in the voice of", () => {
  it("Gemini is rendered once, while the one before it sounds, and paid for by the owner", async () => {
    // The meter is shared by the tests of this file, and older records would be counted.
    tokenUsageMeter.resetSessionStats();
    await engine.speak("The build is green. Shall I go on?", settings);
    expect(heard).toEqual(Array(2).fill("Speaking with Vyra Studio HD (Aoede • flirty_pro)..."));
    // In the JSON of the request a line break is written as a backslash and an n, hence the
    // doubled backslashes. What follows the blank line, up to the next quote, is the text to be
    // spoken.
    const spoken = services.requests.map(({ body }) => /(?<=\\n\\n).*?(?=")/.exec(JSON.stringify(body))?.[0]);
    // A set, because the two requests may arrive in either order; the length below rules out a
    // sentence that is rendered twice.
    expect(new Set(spoken)).toEqual(new Set(["The build is green.", "Shall I go on?"]));
    expect(spoken).toHaveLength(2);
    expect(tokenUsageMeter.getState().sessionRecords).toMatchObject(Array(2).fill({ provider: "gemini_byok", inputTokens: 40, outputTokens: 1000 }));
  });

  it.each([
    ["flirty_pro", {}, { stability: 0.48, style: 0.45 }],
    ["calm", {}, { stability: 0.75, style: 0.15 }],
    ["empathetic", { elevenlabsStability: 0.8 }, { stability: 0.85, style: 0.15 }],
    ["neutral", {}, { stability: 0.6, style: 0.25 }],
  ])("ElevenLabs sounds %s", async (emotion, change, delivery) => {
    engine.activeSpokenEmotion = emotion;
    // The slash in the voice's id has to be encoded, or it would split the path.
    await engine.speakWithElevenLabs("Hello.", { ...settings, elevenlabsVoiceId: "my/voice", ...change }, engine.speechAbortId);
    expect(services.requests).toMatchObject([{ path: "/v1/text-to-speech/my%2Fvoice", body: { text: "Hello.", voice_settings: delivery } }]);
    expect(heard).toHaveLength(1);
  });

  it.each([
    ["The rent is paid. Fine.", "eleven_flash_v2"],
    ["Die Miete ist bezahlt. Prima.", "eleven_flash_v2_5"],
  ])("ElevenLabs reads %j in its language", async (text, model_id) => {
    await engine.speak(text, { ...settings, ttsEngine: "elevenlabs" });
    // Both sentences are expected with the same model, though a single "Prima." says little about
    // its language.
    expect(services.requests).toMatchObject([{ body: { model_id } }, { body: { model_id } }]);
  });

  it("its own that Gemini has made speaks for the bot; if that is gone, the one that it was made from", async () => {
    const createPersistentGeminiVoice = vi.fn<NonNullable<ShellBridge["createPersistentGeminiVoice"]>>(async () => ({ ok: true, voiceId: "voice_1" }));
    setShellBridge({ createPersistentGeminiVoice } as Partial<ShellBridge> as ShellBridge);
    const baker = { geminiVoiceName: "Charon", voicePersonaPrompt: "A gruff old baker", accent: "irish_lilt" };
    expect(await engine.mintPersistentCloudVoiceForProfile(baker), "without a key").toMatchObject({ ok: false, updatedProfile: baker });
    // Minting takes no settings as an argument: the key has to be in the store.
    await updateSettings((current) => ({ ...current, providers: settings.providers }));
    // Ann is active while Bea's voice is made, so that a voice put on the wrong bot would show.
    engine.setActiveBotVoiceProfile({}, "ann");
    const { updatedProfile } = await engine.mintPersistentCloudVoiceForProfile(baker, { botId: "bea", botName: "Bea" });
    // Exactly one call: the attempt without a key must not have reached the shell.
    expect(createPersistentGeminiVoice.mock.calls).toEqual([[{
      botId: "bea", botName: "Bea", baseVoice: "Charon", geminiKey: services.key, address: services.address,
      prompt: expect.stringMatching(/^A gruff old baker\. .*Irish/),
    }]]);
    expect(engine.activeBotVoiceProfile?.persistentGeminiVoiceId, "another bot's").toBeUndefined();

    engine.setActiveBotVoiceProfile({ ...updatedProfile, speed: 25 }, "bea");
    services.geminiVoices = ["voice_1"];
    await engine.speak("The bread is ready. Come in!", settings);
    // The voice is gone now, and speech has to fall back to Charon, from which it was made.
    services.geminiVoices = [];
    await engine.speak("One more. And the last one.", settings);
    const voices = services.requests.map(({ body }) => /"voiceConfig":(.*?\})/.exec(JSON.stringify(body))?.[1]);
    expect(voices.slice(0, 2)).toEqual(Array(2).fill('{"voice":"voice_1"}'));
    expect(JSON.stringify(services.requests[0]?.body)).toContain("at 80% of its usual speed");
    // The last request is checked, since the ones between may still have asked for the lost voice.
    expect(voices.at(-1)).toContain("Charon");
    // Two sentences from each reply: the lost voice has cost none of them.
    expect(heard).toHaveLength(4);
    setShellBridge(null);
  });

  it("the owner's computer comes to his tablet, until that is away", async () => {
    // The spy still calls through while the argument is built, so the spec stays real but for one
    // field.
    vi.spyOn(deviceSpecMonitor, "getSpec").mockReturnValue({ ...deviceSpecMonitor.getSpec(), isMobileOrTablet: true });
    const onTablet = { ...settings, ttsEngine: "system", remoteBridgeUrl: `${services.address}/` };
    await engine.speak("Hello.", onTablet);
    expect(services.requests).toMatchObject([{ path: "/api/bridge/voice-synthesize", body: { text: "Hello.", voiceName: "Aoede", emotion: "flirty_pro" } }]);
    // Nobody listens on this port, so the tablet's own system voice has to speak.
    await engine.speak("Hello again.", { ...onTablet, remoteBridgeUrl: "http://127.0.0.1:9" });
    expect(heard).toEqual(["Streaming Master PC Studio Voice (Aoede • 0 MB Tablet RAM)...", "system: Hello again."]);
    // Otherwise the tests that follow would run on a tablet too.
    vi.restoreAllMocks();
  });

  it("the bot goes to the owner's other device with a reply, where it can", async () => {
    const render = (reply: string, change = {}) => engine.synthesizeRemoteVoiceReplyDataUrl(reply, { ...settings, ...change });
    // Markup and code are dropped before rendering: of this reply just "Done." is left.
    expect(await render("**Done.**\n```\nnpm test\n```")).toMatch(/^data:audio\/wav;base64,/);
    expect(JSON.stringify(services.requests[0]?.body)).toMatch(/\\n\\nDone\."/);
    expect(await render("```\nnpm test\n```")).toBeUndefined();
    expect(await render("Done.", { strictLocalOnlyMode: true })).toBeUndefined();
    // Still the one request from the first reply: neither the bare code nor the strict local mode
    // sent anything.
    expect(services.requests).toHaveLength(1);
    await render("The code for the door is 4711.");
    expect(JSON.stringify(services.requests[1]?.body)).toMatch(/The code for the door is\./);
    const { providers } = settings;
    expect(await render("Done.", { providers: { ...providers, gemini_byok: { ...providers.gemini_byok, apiKey: "wrong" } } })).toBeUndefined();
    // A failed rendering must not switch off the ones after it.
    expect(await render("Done."), "after a failure").toMatch(/^data:audio/);
  });

  // The second column is the order of asking: a form that the server doesn't know leads to the
  // next. The last two forms answer with the name of a file, which takes one more request.
  it.each<[F5Form, string[]]>([
    ["/v1/audio/speech", ["/v1/audio/speech"]],
    ["/tts", ["/v1/audio/speech", "/tts", "/file=hum.wav"]],
    ["/api/predict", ["/v1/audio/speech", "/tts", "/api/predict", "/file=hum.wav"]],
  ])("the owner's F5-TTS server comes, though it understands only %s", async (form, asked) => {
    services.f5Forms = [form];
    await engine.speak("Hello.", { ...settings, ttsEngine: "f5tts" });
    expect(paths()).toEqual(asked);
    expect(heard).toEqual(["Synthesizing with F5-TTS Zero-Shot Clone..."]);
  });
});

it("an F5-TTS server gets a recording that only the host can read", async () => {
  // The stub from beforeEach, which the new one passes other addresses on to.
  const called = globalThis.fetch;
  vi.stubGlobal("fetch", (address: string, init: RequestInit) =>
    address.startsWith("/api/bridge/media") ? Promise.resolve(new Response("her voice", { headers: { "Content-Type": "audio/wav" } })) : called(address, init));
  engine.activeBotVoiceProfile = { engine: "f5tts", referenceAudioUrl: "/api/bridge/media?path=botvoice_default.wav" };
  await engine.speak("Hello.", settings);
  // The server couldn't resolve the relative address, so the recording itself travels in the
  // request, as base64.
  expect(services.requests).toMatchObject([{ body: { voice: `data:audio/wav;base64,${btoa("her voice")}` } }]);
});

describe("the next voice speaks", () => {
  // The void matters: a spy is a function, and Vitest would run a function returned from
  // beforeEach as a cleanup.
  beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => {}));

  it.each<[string, Partial<AppSettings>, string]>([
    ["with a wrong key", { ttsEngine: "elevenlabs", elevenlabsApiKey: "wrong" }, 'ElevenLabs HTTP 401: {"detail"'],
    ["when nobody answers", { ttsEngine: "f5tts", f5ttsUrl: "http://127.0.0.1:9" }, "Could not reach F5-TTS server at http://127.0.0.1:9"],
  ])("%s", async (_case, change, reason) => {
    await engine.speak("Hello. Are you there?", { ...settings, ...change });
    expect(heard).toEqual(["system: Hello.", "system: Are you there?"]);
    // At most one request: after the first failure the second sentence goes straight to the
    // system's voice.
    expect(services.requests.length).toBeLessThan(2);
    expect(String(vi.mocked(console.warn).mock.lastCall?.[1])).toContain(reason);
  });

  it.each<[string, Partial<AppSettings>, string]>([
    ["a sentence with personal data", {}, "Write to ann@tea.test about it."],
    ["everything that may not leave", { strictLocalOnlyMode: true }, "Hello."],
    ["everything that is private", { privacyModeLocalOnly: true }, "Hello."],
  ])("for %s: no cloud gets the text", async (_case, change, text) => {
    for (const ttsEngine of ["gemini", "elevenlabs"]) {
      await engine.speak(text, { ...settings, ttsEngine, ...change });
      // Asked directly, the method has to refuse as well, not just the choice of voice that
      // speak() makes.
      await expect(engine.speakWithElevenLabs(text, { ...settings, ...change }, engine.speechAbortId)).rejects.toThrow();
    }
    expect(heard).toEqual([`system: ${text}`, `system: ${text}`]);
    expect(services.requests).toEqual([]);
  });
});

it.each(["gemini", "elevenlabs"])("a reply of %s doesn't go back to its voice after a sentence that may not leave", async (ttsEngine) => {
  // The amount holds back the first sentence, and the two after it stay with the same voice. The
  // point in 45.00 must not end a sentence.
  await engine.speak("Ann owes $45.00 now. She pays on Monday. Then we are done.", { ...settings, ttsEngine });
  expect(heard).toEqual(["system: Ann owes $45.00 now.", "system: She pays on Monday.", "system: Then we are done."]);
});

// The rows with false come close: 12 before words looks like an address, and a date with a time is
// a long row of digits.
it.each([
  ["Call 555-123-4567 now.", true], ["Pay with 4111 1111 1111 1111.", true], ["His number is 078-05-1120.", true], ["It costs $1,249.00.", true],
  ["Send it to 12 Baker Street.", true], ["The key is AIzaabcdefghijklmnopqrstuv-_.", true], ["Pay to DE89370400440532013000.", true],
  ["In 2026 we sold 45 pots.", false], ["It took 12 long steps.", false], ["The backup ran on 2026-12-31 20:15.", false], ["", false],
])("tells whether %j holds personal data", (text, expected) => expect(containsPersonalDataForTts(text)).toBe(expected));

it("lists the voices of the owner's account, else the best-known ones", async () => {
  expect(await engine.fetchElevenLabsVoices(" ")).toMatchObject({ ok: false, voices: elevenLabsPresetVoices });
  expect(await engine.fetchElevenLabsVoices("wrong")).toMatchObject({ ok: false, message: expect.stringContaining("401") });
  expect(await engine.fetchElevenLabsVoices(services.key)).toMatchObject({ ok: true, voices: elevenLabsPresetVoices });
  services.accountVoices = [{ voice_id: "a1", name: "Me", category: "cloned", settings: null, labels: {} }];
  expect(await engine.fetchElevenLabsVoices(services.key)).toMatchObject({
    ok: true, voices: [{ id: "a1", name: "Me", stability: 0.6, badge: "Your Custom Voice" }], message: "Synced 1 voice(s) from your ElevenLabs account!",
  });
});

it("finds an F5-TTS server, whatever it answers", async () => {
  // Given without a scheme and with a slash at the end, the address is completed and trimmed.
  expect(await engine.testF5Server(`${services.address.replace("http://", "")}/`)).toEqual({ ok: true, message: `F5-TTS server reachable at ${services.address}` });
  expect(await engine.testF5Server("http://127.0.0.1:9")).toMatchObject({ ok: false, message: expect.stringMatching(/^No F5-TTS server detected/) });
});

it("plays a bot's own clip of a mood, and nobody else's", async () => {
  const audition = (clip: string) => engine.auditionBotEmotion("flirty_pro", "Hi there.", { ...settings, ttsEngine: "system" }, { emotionalAudioClips: { flirty: clip } }, "ann");
  await audition("data:audio/wav;base64,UklGRg==");
  // A clip at an address isn't fetched: the system's voice speaks the text, and no request goes
  // out.
  await audition(`${services.address}/botvoice_1.wav`);
  expect(heard).toEqual(['nothing of Playing custom "flirty_pro" voice model...', "system: Hi there."]);
  // The audition was for Ann, and afterwards the engine is back with the bot and profile from
  // before.
  expect([engine.activeBotId, engine.activeBotVoiceProfile]).toEqual(["main", null]);
  expect(services.requests).toEqual([]);
});

it("goes on with the voice that the owner has chosen while he tried out others", async () => {
  // A sentence that doesn't end keeps the first audition under way while the owner chooses.
  engine.speakSentenceWithSystemPromise = () => new Promise(() => {});
  const audition = () => engine.auditionBotEmotion("calm", "Hi there.", { ...settings, ttsEngine: "system" }, { engine: "system" }, "leo");
  void audition();
  await vi.waitFor(() => expect(engine.getStatus().isSpeechUnderWay).toBe(true));
  engine.setActiveBotVoiceProfile({ engine: "system", geminiVoiceName: "Puck" }, "ann");
  engine.speakSentenceWithSystemPromise = async () => {};
  // The second audition must bring back Ann's voice, chosen in between, and not what was active
  // before the first.
  await audition();
  expect(engine.activeBotVoiceProfile?.geminiVoiceName).toBe("Puck");
  expect(engine.activeBotId).toBe("ann");
});

it("holds others up, and the microphone, while a recording sounds", async () => {
  let speaker: unknown;
  engine.playAudioBlob = async () => {
    engine.commitPendingPlaybackStart();
    // Asked during playback, because the floor is free again once the recording is over.
    speaker = engine.getActiveGlobalSpeaker();
  };
  await playRecording(engine, { sound: new Blob(), text: "Done.", emotion: "calm", statusMessage: "" });
  expect(speaker).toMatchObject({ holderBotId: "main" });
  expect(engine.getActiveGlobalSpeaker()).toBeNull();
});
