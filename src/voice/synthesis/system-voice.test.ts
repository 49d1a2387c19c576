// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import type { VoiceEngine } from "../engine/engine-context.ts";
import { createVoiceEngine } from "../voice-parts.ts";

/**
 * The name serves as the URI too, so a setting of selectedVoiceURI "Anna" finds the voice called
 * Anna.
 */
const voiceOf = (name: string, lang = "en-US", localService = true) => ({ name, lang, localService, voiceURI: name }) as SpeechSynthesisVoice;
/**
 * Google English is the only one here that is not a local service, which the cases about what may
 * leave the machine rely on.
 */
const allVoices = [
  voiceOf("Anna", "de-DE"), voiceOf("Google English", "en-US", false), voiceOf("Microsoft David"), voiceOf("Microsoft Guy Online (Natural)"),
  voiceOf("Microsoft Zira"), voiceOf("Daniel", "en-GB"), voiceOf("Kate", "en-GB"), voiceOf("Microsoft Sonia Online (Natural)", "en-GB"),
];

let engine: VoiceEngine;
let voices: SpeechSynthesisVoice[];
let spoken: SpeechSynthesisUtterance[];

beforeEach(() => {
  vi.useFakeTimers();
  [voices, spoken] = [allVoices, []];
  vi.stubGlobal("SpeechSynthesisUtterance", function (this: { text: string }, text: string) { this.text = text; });
  vi.stubGlobal("speechSynthesis", {
    speaking: true,
    // Reads the variable at each call, so a test can exchange the voices after the engine has been
    // created.
    getVoices: () => voices,
    // An utterance is only kept: it neither begins nor ends until a test calls its onstart or
    // onend.
    speak: (utterance: SpeechSynthesisUtterance) => void spoken.push(utterance),
    cancel: vi.fn<() => void>(),
  });
  engine = createVoiceEngine();
});
afterEach(() => {
  vi.unstubAllGlobals();
  // Set directly on the window, so unstubAllGlobals does not remove it, and later tests would
  // believe they run on a phone.
  delete window.VyraAndroidBridge;
});

/** Whether the sentence has ended after so many milliseconds. */
async function hasEnded(speech: Promise<void>, afterMs: number): Promise<boolean> {
  // A flag is used because awaiting a speech that has not ended would hang the test. Called twice
  // for one speech, the times add up: 2900 and then 200 look at it after 3100 ms.
  let isOver = false;
  void speech.then(() => (isOver = true));
  await vi.advanceTimersByTimeAsync(afterMs);
  return isOver;
}

const speak = (text: string, change: Partial<AppSettings> = {}) =>
  engine.speakSentenceWithSystemPromise(text, { ...defaultSettings, ...change }, engine.speechAbortId);

describe("the device's own voice", () => {
  // Each case gives the bot's profile, the changed settings and the voice expected. With
  // undefined, the utterance carries no voice and the browser picks one.
  it.each<[string, BotVoiceProfile | null, Partial<AppSettings>, string | undefined]>([
    ["the owner's choice", null, { selectedVoiceURI: "Anna" }, "Anna"],
    ["a bot's gender, whatever the owner chose", { kokoroVoiceId: "bm_george" }, { selectedVoiceURI: "Anna" }, "Microsoft David"],
    ["a British bot", { kokoroVoiceId: "bf_emma" }, {}, "Microsoft Sonia Online (Natural)"],
    ["the studio", null, {}, "Microsoft Zira"],
    ["the browser's choice when the owner's is gone", null, { selectedVoiceURI: "Gone" }, undefined],
    ["a voice of this machine when nothing may leave", null, { selectedVoiceURI: "Google English", strictLocalOnlyMode: true }, "Anna"],
  ])("fits %s", (_case, profile, change, name) => {
    engine.activeBotVoiceProfile = profile;
    void speak("Hello.", change);
    // Checked without waiting: the utterance has to go out within the call itself, and just once.
    expect(spoken.map(({ voice }) => voice?.name)).toEqual([name]);
  });

  // Only the middle sentence is plainly German, yet "Okay." before it and "Super." after it are
  // spoken by Anna as well: the language is chosen for the reply, not for each sentence.
  it("speaks the owner's language where the reply does, and that to its end", async () => {
    vi.stubGlobal("navigator", { ...navigator, languages: ["en-US", "de-DE"], userAgent: navigator.userAgent });
    // The machine could run the local model, and the settings ask for it, so it is the language
    // that brings in the system's voice.
    engine.hardwareProfile = { ...engine.hardwareProfile, checked: true, canRunLocalNeural: true };
    const local = vi.spyOn(engine, "synthesizeWithKokoroAndPlay").mockResolvedValue(true);
    void engine.speak("Okay. Der Test ist fertig. Super.", { ...defaultSettings, ttsEngine: "kokoro" });
    for (let sentence = 0; sentence < 3; sentence++) {
      await vi.advanceTimersByTimeAsync(100);
      // Ends the present sentence by hand, as the next one waits for that.
      spoken.at(-1)?.onend?.({} as SpeechSynthesisEvent);
    }
    expect(spoken.map(({ text, voice }) => `${voice?.name}: ${text}`)).toEqual(["Anna: Okay.", "Anna: Der Test ist fertig.", "Anna: Super."]);
    // With a second German voice there is a choice, and the bot's own voice, am_adam, decides for
    // Stefan over Anna.
    voices = [...allVoices, voiceOf("Microsoft Stefan", "de-DE")];
    engine.activeBotVoiceProfile = { kokoroVoiceId: "am_adam" };
    void speak("Der Test ist fertig.");
    expect(spoken.pop()?.voice?.name).toBe("Microsoft Stefan");
    // A name with an umlaut does not make an English sentence German: the local voice is called
    // once, and the three utterances from before stay three.
    await engine.speak("The test for Müller is done.", { ...defaultSettings, ttsEngine: "kokoro" });
    expect([spoken.length, local.mock.calls.length]).toEqual([3, 1]);
  });

  // The region counts too: Luciana speaks for pt-BR although Joana, with pt-PT, stands before her
  // in the list. An English reply keeps an English voice, whatever the owner's first language.
  it.each([
    ["nl-NL", "De bestelling is vandaag naar de klant verstuurd.", "Xander"],
    ["pt-BR", "O pedido foi enviado para o cliente hoje.", "Luciana"],
    ["nl-NL", "The order has been sent to your customer.", "Microsoft Zira"],
  ])("speaks %s to its owner: %s", async (language, text, name) => {
    vi.stubGlobal("navigator", { ...navigator, languages: [language, "en-US"], userAgent: navigator.userAgent });
    voices = [...allVoices, voiceOf("Xander", "nl-NL"), voiceOf("Joana", "pt-PT"), voiceOf("Luciana", "pt-BR")];
    engine.activeBotVoiceProfile = null;
    // Given by hand, because this test calls the system's voice directly and not through
    // engine.speak.
    engine.heardOfReply = text;
    void speak(text);
    expect(spoken.pop()?.voice?.name).toBe(name);
  });

  it("says nothing where only others' servers could speak, and nothing may leave", async () => {
    voices = [voiceOf("Google English", "en-US", false)];
    // The mail address is personal data, so the sentence has to stay on the machine even without
    // the strict setting. The promise resolves without the clock being moved.
    await speak("Write to ann@tea.test.");
    expect(spoken).toEqual([]);
  });

  // A device may swallow a sentence without any event. One that never begins is given up between
  // 2900 and 3100 ms, and one that has begun but never ends between 5 and 10 seconds, so the rest
  // of the reply is not held up.
  it("gives way when it never begins, and when it never ends", async () => {
    const silent = speak("Hello.");
    expect([await hasEnded(silent, 2900), await hasEnded(silent, 200)]).toEqual([false, true]);
    const endless = speak("Hello.");
    spoken.at(-1)?.onstart?.({} as SpeechSynthesisEvent);
    expect(engine.getStatus().isSpeaking).toBe(true);
    expect([await hasEnded(endless, 5000), await hasEnded(endless, 5000)]).toEqual([false, true]);
  });

  it("is silent at once after a stop, and a late beginning shows nothing", async () => {
    const speech = speak("Hello.");
    engine.stopSpeaking();
    expect(speechSynthesis.cancel).toHaveBeenCalledOnce();
    // No time passes here: the stop itself has to end the sentence, not one of the time limits.
    expect(await hasEnded(speech, 0)).toBe(true);
    // The device may still report a beginning that was under way at the stop; the status must not
    // turn to speaking again.
    spoken[0]?.onstart?.({} as SpeechSynthesisEvent);
    expect(engine.getStatus().isSpeaking).toBe(false);
  });

  // 100 characters at 68 ms each make 6800 ms. At that rate 10 would take 680 and 1000 would take
  // 68,000, so the outer cases show the lower limit of 1200 and the upper one of 18,000.
  it.each([[10, 1200], [100, 6800], [1000, 18_000]])("takes its time on a phone: %i characters", async (length, ms) => {
    // The phone accepts the sentence but sends no end in this test, so the length of the text
    // alone decides how long it lasts.
    window.VyraAndroidBridge = { speakAndroidTts: () => true };
    const speech = speak("x".repeat(length));
    expect([await hasEnded(speech, ms - 1), await hasEnded(speech, 1)]).toEqual([false, true]);
    expect(spoken).toEqual([]);
  });
});
