/*
 * Measures how quickly the studio speaks and listens, with models as heavy as real ones. Fixtures
 * write the models once for each worker, serve them from a local repository, and give the browser
 * a recording as its microphone. Before the studio opens, a script put into the page wraps the
 * browser's audio functions and notes when sound begins, ends or comes in. The tests set these
 * notes against the moment when words show in the chat; both are read from the page's own
 * `Date.now()`, so they can be subtracted.
 */
import type { Page } from "@playwright/test";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { callHost } from "../tests/flows/call-host.ts";
import { messages, send } from "../tests/flows/chat-screen.ts";
import { test as studioTest } from "../tests/flows/studio-with-model.ts";
import { startModelRepository } from "../tests/world/speech/model-repository.ts";
import { openBuiltPage } from "./built-page.ts";
import { median, report } from "./figures.ts";
import { writeRealSizeModels } from "./speech-models/write-real-size-models.ts";

declare global {
  interface Window {
    /** On the clock of `Date.now()`. */
    sounds: { begins: number; ends: number }[];
    ownerSpokeAt: number;
  }
}

const recording = resolve("tests/world/speech/run-the-checks.wav");
const sentences = ["The build is green again, and nobody had to touch it.", "It took four minutes, which is less than yesterday.", "The tests took most of that.", "Shall I go on?"];

/**
 * The models belong to the worker and not to the single test, since writing them takes long. The
 * repository that serves them is started anew for each test.
 */
const test = studioTest.extend<object, { modelsFolder: string }>({
  modelsFolder: [
    // oxlint-disable-next-line no-empty-pattern -- Playwright reads from it which fixtures are asked for
    async ({}, provide) => {
      const folder = mkdtempSync(join(tmpdir(), "speech-models-"));
      writeRealSizeModels(folder);
      await provide(folder);
      rmSync(folder, { recursive: true });
    },
    { scope: "worker", timeout: 120_000 },
  ],
  speechModels: async ({ modelsFolder }, provide) => {
    const repository = await startModelRepository(modelsFolder);
    await provide(repository);
    await repository.close();
  },
  launchOptions: async ({ launchOptions }, provide) => provide({
    ...launchOptions, args: ["--use-fake-device-for-media-stream", "--use-fake-ui-for-media-stream", `--use-file-for-fake-audio-capture=${recording}`],
  }),
});
test.beforeEach(() => test.setTimeout(300_000));

test("a reply that is heard, beside a voice in the page", async ({ page, studio, model, speechModels }) => {
  // Has to come before `open`: such a script runs only when a page loads, and the sounds would
  // otherwise go unnoticed.
  await page.addInitScript(noteSounds);
  await studio.open(page);
  await callHost(page, "speechModelDownload", "kokoro-fp32");
  await callHost(page, "kokoroNativePreload");
  // The first replies may still find the page waiting for it.
  for (let isHeard = false; !isHeard; isHeard = await page.evaluate(() => window.sounds.length > 0)) {
    model.say("Hello there.");
    await send(page, "Hello");
    await page.waitForTimeout(5000);
  }
  // Also empties the notes, because `ask` takes the first sound it finds for that of its own
  // reply.
  await untilSilent(page, 1);

  const firstSounds: number[] = [];
  /** Gives back when the first sound began. */
  const ask = async () => {
    // The first piece ends with the "It" of the second sentence, and `slice(3)` takes that word
    // off the second piece. So the first sentence is complete, with the next one begun, while the
    // rest is still to come.
    model.say("", { pieces: [`${sentences[0]} It`, ` ${sentences.slice(1).join(" ").slice(3)}`], pauseMs: 300 });
    await send(page, "How is the build?");
    // Earlier rounds leave the same words in the chat, so the third reply is there only when they
    // show three times.
    const readAt = await timeOf(page, "nobody had to touch it", firstSounds.length + 1);
    await page.waitForFunction(() => window.sounds.length > 0);
    firstSounds.push((await page.evaluate(() => window.sounds[0]?.begins ?? Number.NaN)) - readAt);
  };
  await ask();
  const sounds = await untilSilent(page, sentences.length);
  // `index` counts from the second sound, and so points at the one before it in `sounds`: an end
  // at 1,000 and a beginning at 1,120 make 120 ms.
  const pauses = sounds.slice(1).map(({ begins }, index) => begins - (sounds[index]?.ends ?? Number.NaN));
  report("Longest silence between two sentences", Math.max(...pauses), "ms", { atMost: 200 });

  const silences: number[] = [];
  for (let round = 0; round < 5; round++) {
    await ask();
    // Click and waiting happen inside the page, so Playwright's way there and back is not counted.
    // A sound without an end still has `Infinity` there.
    silences.push(await page.evaluate(async () => {
      const start = Date.now();
      document.querySelector<HTMLElement>('button[aria-label^="Stop"]')?.click();
      while (window.sounds.some(({ ends }) => ends === Infinity)) await new Promise((next) => setTimeout(next));
      const waited = Date.now() - start;
      // The next `ask` needs empty notes, as after `untilSilent`.
      window.sounds = [];
      return waited;
    }));
  }
  const firstSoundMs = median(firstSounds);
  report("From a reply's first sentence to its sound", firstSoundMs, "ms", { atMost: 1000 });
  report("From Stop to silence", median(silences), "ms", { atMost: 100 });

  // Answers the requests for voice files from the installed package, by the last part of their
  // address. It has to be in place before the page asks for them.
  await page.route("https://huggingface.co/**/voices/*.bin", (route) => route.fulfill({
    body: readFileSync(resolve("node_modules/kokoro-js/voices", route.request().url().split("/").at(-1) ?? "")),
  }));
  const clearAway = await openBuiltPage(page, "voice-page");
  // The same first sentence as in the studio, so that both times are for the same words.
  const inPageMs = await page.evaluate(([address, sentence]) => window.speakInPage(address, sentence), [speechModels.address, sentences[0] ?? ""] as const);
  report("The first sound, beside half the time of kokoro-js in the page", firstSoundMs, "ms", { atMost: Math.round(inPageMs / 2) });
  await clearAway();
});

test("a spoken sentence that becomes a message", async ({ page, studio, model }) => {
  await page.addInitScript(noteOwnersVoice);
  await studio.open(page);
  await callHost(page, "speechModelDownload", "whisper");
  const waits: number[] = [];
  for (let round = 1; round <= 4; round++) {
    model.say(`Fine, ${round}.`);
    await page.getByRole("button", { name: "Talk" }).click();
    const shownAt = await timeOf(page, "run the checks.", round);
    // By now `ownerSpokeAt` holds the last loud moment, which is the end of the sentence and not
    // its beginning.
    waits.push(shownAt - (await page.evaluate(() => window.ownerSpokeAt)));
    await page.getByRole("button", { name: "Stop listening" }).click();
    // Waits for the answer too, so that no round begins while the one before is still being
    // answered.
    await messages(page).getByText(`Fine, ${round}.`).waitFor();
  }
  // The first one waits for the recogniser to load.
  report("From the end of a spoken sentence to the message", median(waits.slice(1)), "ms", { atMost: 2000 });
});

/** Runs in the studio's page. */
function noteSounds(): void {
  // Playwright carries this function into the page as text, so it can use nothing from this
  // module.
  window.sounds = [];
  const { start, stop } = AudioBufferSourceNode.prototype;
  const running = new WeakMap<AudioBufferSourceNode, Window["sounds"][number]>();
  // Changes the same object that stands in `window.sounds`. For a node that was never noted, the
  // time goes into an object nobody keeps.
  const end = (node: AudioBufferSourceNode) => Object.assign(running.get(node) ?? {}, { ends: Date.now() });
  // A `function` and not an arrow, because `this` has to be the node that is started.
  AudioBufferSourceNode.prototype.start = function (...given) {
    const sound = { begins: Date.now(), ends: Infinity };
    window.sounds.push(sound);
    running.set(this, sound);
    this.addEventListener("ended", () => end(this));
    start.apply(this, given);
  };
  AudioBufferSourceNode.prototype.stop = function (...given) {
    stop.apply(this, given);
    // Notes the end at once; the "ended" event comes later and moves it a little. Waiting for the
    // event alone would make the silence seem later.
    end(this);
  };
}

/** Runs in the studio's page. */
function noteOwnersVoice(): void {
  // Bound, because the browser refuses this method when it is called without its object.
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (wanted) => {
    const stream = await open(wanted);
    const context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 512 });
    // Listens to a copy, and the studio gets the stream itself. Tracks of a copy go on when those
    // of the original are stopped.
    context.createMediaStreamSource(stream.clone()).connect(analyser);
    const samples = new Float32Array(analyser.fftSize);
    setInterval(() => {
      analyser.getFloatTimeDomainData(samples);
      // Every loud look overwrites the time, so once it is quiet the last one stays. With a look
      // every 10 ms, the end is met about that closely.
      if (samples.some((sample) => Math.abs(sample) > 0.05)) window.ownerSpokeAt = Date.now();
    }, 10);
    return stream;
  };
}

/** When the chat first shows these words so many times. */
function timeOf(page: Page, words: string, times = 1): Promise<number> {
  return page.evaluate(async ([wanted, count]) => {
    // Splitting at the words gives one part more than they occur: "a, b, a" split at "a" has three
    // parts, so two. Without a list of messages the count is 0.
    const shown = () => (document.querySelector("main [aria-label=Messages]")?.textContent ?? "").split(wanted).length - 1;
    while (shown() < count) await new Promise((next) => setTimeout(next, 5));
    return Date.now();
  }, [words, times] as const);
}

/** Gives back what has sounded, and forgets it. */
async function untilSilent(page: Page, count: number): Promise<Window["sounds"]> {
  // Between two sentences it is silent, too.
  const isOver = (wanted: number) => window.sounds.length >= wanted && !document.querySelector('button[aria-label^="Stop"]');
  await page.waitForFunction(isOver, count, { timeout: 120_000 });
  // Takes the notes out and empties them in one step, so that no sound can slip in between.
  return page.evaluate(() => window.sounds.splice(0));
}
