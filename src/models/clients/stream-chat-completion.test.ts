// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { requestContext } from "#platform/ports.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { providerIds, type AppSettings, type ProviderId } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { localModelHost } from "../local/local-model-host.ts";
import { tokenUsageMeter } from "../metering/token-usage-meter.ts";
import { takesPictures } from "./openai-compatible.ts";
import { streamChatCompletion } from "./stream-chat-completion.ts";

/**
 * Started anew before each test, so scripted replies and recorded requests never carry over into
 * the next one.
 */
let world: ModelServers;

beforeEach(async () => {
  world = await startModelServers();
  // This state and the request context belong to imported modules, not to `world`. Setting them
  // here undoes what an earlier test changed, such as `ollamaOnline: false`.
  localModelHost.change({ ollamaOnline: true, ollamaEndpoint: world.addresses.ollama });
  // The lasting prompt and the changing context are given apart because they are sent apart where
  // a provider can cache: the cases below expect them joined by a blank line for most, but as two
  // blocks for Claude.
  requestContext.fill(async () => ({
    systemPrompt: "You act.", dynamicContext: "It is Friday.", pinnedGoal: "Refactor the code", isContinuation: false,
  }));
});
afterEach(async () => {
  // The clock, the global `fetch` and the shell bridge outlive a single test. They are put back
  // here and not at the end of a test, so that a failed expectation can't leave them in place for
  // the next one.
  vi.useRealTimers();
  vi.unstubAllGlobals();
  setShellBridge(null);
  await world.close();
});

const picture = { id: "a", name: "cat.png", mimeType: "image/png", kind: "image", sizeBytes: 3, dataUrl: "data:image/png;base64,iVBORw0KGgoA" } as const;
const prompt: ChatMessage = { id: "1", role: "user", content: "Hello", timestamp: 0 };
const promptWithPicture: ChatMessage = { ...prompt, attachments: [picture] };
/**
 * The typed text, a blank line and the name of the picture. The requests in the table below carry
 * these words as well as the picture's data.
 */
const pictureText = 'Hello\n\n[ATTACHED IMAGE: "cat.png"]';

/**
 * Only the provider must be named. An empty model leaves the choice to the code under test, and
 * `baseUrl` takes the place of the address of all providers at once.
 */
interface Question {
  provider: ProviderId;
  model?: string;
  messages?: ChatMessage[];
  changes?: Partial<AppSettings>;
  baseUrl?: string;
  signal?: AbortSignal;
  onChunk?: () => void;
  canDescribePictures?: boolean;
}

/**
 * Runs one call against the test servers and returns its result together with what the callbacks
 * heard. A test can so compare `error`, which the result holds, with `errors`, which `onError` was
 * told.
 */
async function ask({ provider, model = "", messages = [prompt], changes, baseUrl, signal, onChunk, canDescribePictures }: Question) {
  const { openai, ollama, claude, gemini, gateway } = world.addresses;
  // Four providers speak the same protocol and share one server. The local address ends in `/v1/`,
  // yet the table expects a request to `/api/chat`, so the call has to find Ollama's own path from
  // an address of the OpenAI kind.
  const addresses: Record<ProviderId, string> = {
    openai, openrouter: openai, groq: openai, deepseek: openai,
    claude, gemini_byok: gemini, gemini: `${gateway}/v1/ai/chat`, local: `${ollama}/v1/`,
  };
  // Built from `providerIds`, so each provider has a key and an address and a call isn't refused
  // for lack of them. `Object.fromEntries` forgets which keys it was given, hence the cast.
  const providers = Object.fromEntries(
    providerIds.map((id) => [id, { apiKey: "key", baseUrl: baseUrl ?? addresses[id], defaultModel: "" }]),
  ) as AppSettings["providers"];
  const told = { chunks: [] as string[], errors: [] as string[], finished: [] as string[] };
  // `changes` comes after `providers`, so a test can take the keys and addresses away again.
  const completion = await streamChatCompletion(messages, { ...defaultSettings, providers, ...changes }, provider, model, {
    canDescribePictures,
    // The piece is noted before the test's own `onChunk` runs. A test that aborts in there still
    // finds the piece that made it abort.
    onChunk: (delta) => {
      told.chunks.push(delta);
      onChunk?.();
    },
    onError: (error) => told.errors.push(error),
    onFinish: (text) => told.finished.push(text),
  }, signal);
  return { ...completion, ...told };
}

describe("a call of", () => {
  const system = "You act.\n\nIt is Friday.";
  // Both ways to Gemini share this body: with the owner's key it is the whole request, while the
  // gateway gets it as `payload` inside its own.
  const geminiRequest = {
    systemInstruction: { parts: [{ text: system }] },
    contents: [{ role: "user", parts: [{ inlineData: { mimeType: "image/png", data: "iVBORw0KGgoA" } }, { text: pictureText }] }],
  };

  // The requests are compared with `toMatchObject`: further fields in an object are allowed, but
  // arrays must agree in length, so an additional message or content part would fail. In Claude's
  // case only the first system block is marked for the cache. The changing context stands behind
  // it, since a cached beginning is of use only as long as it stays the same.
  it.each<[ProviderId, object]>([
    ["openai", {
      path: "/chat/completions",
      headers: { authorization: "Bearer key" },
      body: { stream: true, messages: [{ role: "system", content: system }, { role: "user", content: [
        { type: "image_url", image_url: { url: picture.dataUrl } }, { type: "text", text: pictureText },
      ] }] },
    }],
    ["local", {
      path: "/api/chat",
      body: { stream: true, think: false, messages: [
        { role: "system", content: system }, { role: "user", content: pictureText, images: ["iVBORw0KGgoA"] },
      ] },
    }],
    ["claude", {
      path: "/v1/messages",
      headers: { "x-api-key": "key", "anthropic-version": "2023-06-01", "anthropic-dangerous-direct-browser-access": "true" },
      body: {
        max_tokens: 4096,
        system: [
          { type: "text", text: "You act.", cache_control: { type: "ephemeral" } }, { type: "text", text: "It is Friday." },
        ],
        messages: [{ role: "user", content: [
          { type: "image", source: { type: "base64", media_type: "image/png", data: "iVBORw0KGgoA" } }, { type: "text", text: pictureText },
        ] }],
      },
    }],
    ["gemini_byok", {
      path: "/v1beta/models/gemini-3.8-flash:streamGenerateContent",
      headers: { "x-goog-api-key": "key" },
      body: geminiRequest,
    }],
    ["gemini", {
      path: "/v1/ai/chat",
      headers: { "x-vyra-client": "web-browser", "x-device-install-id": expect.stringMatching(/^dev_/) },
      body: {
        model: "gemini-3.8-flash", stream: true, codingExecutionMode: "standalone_coder", botRole: "coder", payload: geminiRequest,
      },
    }],
  ])("%s asks in its own way and streams the reply", async (provider, request) => {
    // The servers send this word by word: four words make the four chunks and the four output
    // tokens expected below.
    world.script.say("Good day to you");
    const answer = await ask({ provider, messages: [promptWithPicture] });
    expect(answer).toMatchObject({
      ok: true, text: "Good day to you", chunks: ["Good", " day", " to", " you"], finished: ["Good day to you"], errors: [],
      usage: { provider, inputTokens: 20, outputTokens: 4, exactFromApi: true },
    });
    // A list with one entry also proves that nobody was asked twice.
    expect(world.script.requests).toMatchObject([request]);
  });
});

describe("what fails is told once, and what came before it is kept:", () => {
  // A case holds its name, the provider, what the server is told to do, and what the result must
  // contain. The chat that is too long has a second reply waiting, "Without pictures". A call that
  // took this 400 for a refusal of pictures would ask again, get that reply and end with `ok:
  // true`, which fails the test.
  it.each<[string, ProviderId, (script: ModelServers["script"]) => void, object]>([
    ["a refused key", "openai", (script) => script.fail(401, "Wrong key"), { error: "OpenAI: Wrong key", status: 401 }],
    ["a refused key", "claude", (script) => script.fail(401, "Wrong key"), { error: "Claude: Wrong key", status: 401 }],
    ["too long a chat", "groq", (script) => script.fail(400, "Maximum context length exceeded").say("Without pictures"), { error: "Groq: Maximum context length exceeded" }],
    ["a busy service", "gemini", (script) => script.fail(429, "Too many"), { error: "Managed Gemini: Too many", status: 429 }],
    ["a missing model", "local", (script) => script.fail(404, "model not found"), { error: "Local model: model not found" }],
    ...(["openai", "claude", "gemini_byok", "gemini", "local"] as const).map(
      (provider): [string, ProviderId, (script: ModelServers["script"]) => void, object] => [
        "a reply that breaks off", provider, (script) => script.say("Good day to y", { isCutOff: true, pauseMs: 10 }),
        { text: "Good day to y", error: expect.stringMatching(/^\S.*: The connection to 127\.0\.0\.1:\d+ failed/) },
      ],
    ),
  ])("%s of %s", async (_case, provider, prepare, expected) => {
    prepare(world.script);
    const answer = await ask({ provider, messages: [promptWithPicture] });
    expect(answer).toMatchObject({ ok: false, isAborted: false, finished: [], ...expected });
    // One entry, equal to the error in the result: the failure was told once and in the same
    // words.
    expect(answer.errors).toEqual([answer.error]);
    // The meter must be closed on both ways out of a failure, by counting what had arrived or by
    // cancelling when nothing had. Otherwise it would show a running reply for good.
    expect(tokenUsageMeter.getState().liveStream.active).toBe(false);
  });

  // These bodies are given word for word, since most failures here hide behind status 200: a
  // sign-in page, an error event in the middle of a stream, or a stream that just stops. In the
  // case with "Overloaded" and then `done`, the later event must not turn the failure into a
  // success.
  it.each<[ProviderId, number, string, string]>([
    ["openrouter", 200, "<html>\n<body>Sign in</body></html>", "No response stream from OpenRouter"],
    ["gemini", 200, "<html>\n<body>Sign in</body></html>", "No response stream from Managed Gemini"],
    ["groq", 502, "<html>", "Groq API error (502): Bad Gateway"],
    ["openrouter", 200, 'data: {"choices":[{"delta":{"content":"Go"}}]}\n\ndata: {"error":{"message":"Overloaded"}}', "OpenRouter: Overloaded"],
    ["claude", 200, 'data: {"type":"error","error":{"message":"Overloaded"}}\n', "Claude: Overloaded"],
    ["gemini", 200, '{"ok":false,"error":"No credits left"}', "Managed Gemini: No credits left"],
    ["gemini", 200, 'data: {"textChunk":"Go"}\n\ndata: {"error":"Overloaded"}\n\ndata: {"done":true}', "Managed Gemini: Overloaded"],
    ["gemini_byok", 200, 'data: {"promptFeedback":{"blockReason":"SAFETY"}}', "Google Gemini refused the request (SAFETY)."],
    ["claude", 200, 'data: {"type":"message_delta","delta":{"stop_reason":"refusal"}}', "Claude refused the request (refusal)."],
    ["groq", 200, 'data: {"choices":[{"delta":{"content":"Go"}}]}', "Groq: The connection closed before the reply was complete."],
    ["gemini", 200, 'data: {"textChunk":"Go"}', "Managed Gemini: The connection closed before the reply was complete."],
  ])("%s with status %i and %s", async (provider, status, body, error) => {
    // A body without events is labelled as JSON, even the sign-in page. So neither the status nor
    // the label tells the call that no stream is coming.
    const headers = { "content-type": body.startsWith("data:") ? "text/event-stream" : "application/json" };
    // The status text is the same for all cases but turns up only in the 502, whose body has no
    // message of its own to show.
    vi.stubGlobal("fetch", async () => new Response(body, { status, statusText: "Bad Gateway", headers }));
    expect(await ask({ provider })).toMatchObject({ ok: false, error, errors: [error] });
  });

  it("nobody at the address", async () => {
    // Port 1 on this computer, where normally nothing listens, so the connection is refused at
    // once and no reply has to be waited for.
    const { error } = await ask({ provider: "deepseek", baseUrl: "http://127.0.0.1:1" });
    expect(error).toMatch(/^No response from DeepSeek\. The connection to 127\.0\.0\.1:1 failed/);
  });
});

// The default providers replace the keys and addresses that `ask` fills in. The first case keeps
// them, so there the setting alone must stop the call.
it.each<[string, ProviderId, Partial<AppSettings>, RegExp]>([
  ["local models only", "claude", { strictLocalOnlyMode: true }, /local models only/],
  ["no key", "openai", { providers: defaultSettings.providers }, /OpenAI needs an API key/],
  ["keys on their way", "openai", { providers: defaultSettings.providers, isAwaitingSecrets: true }, /Try again in a moment/],
  ["no gateway", "gemini", { providers: defaultSettings.providers }, /not connected/],
])("asks nobody with %s", async (_case, provider, changes, error) => {
  expect(await ask({ provider, changes })).toMatchObject({ ok: false, error: expect.stringMatching(error) });
  // An error by itself could also come from a server. The empty list shows that the call ended
  // before anything was sent.
  expect(world.script.requests).toEqual([]);
});

it.each(providerIds)("%s stops in the middle without an error, and keeps what came", async (provider) => {
  // The pause between the words leaves the abort time to take effect: it is called on the first
  // word, before the second is sent.
  world.script.say("one two three four five", { pauseMs: 20 });
  const stop = new AbortController();
  const answer = await ask({ provider, signal: stop.signal, onChunk: () => stop.abort() });
  expect(answer).toMatchObject({ ok: false, isAborted: true, text: "one", errors: [], finished: [] });
  // It is paid for.
  expect(tokenUsageMeter.getState().sessionRecords.at(-1)).toEqual(answer.usage);
  // One word had arrived, so one output token is counted, although the reply never reached its
  // end.
  expect(answer.usage).toMatchObject({ provider, outputTokens: 1 });
  expect(answer.error).toBeUndefined();
});

it.each(["openai", "claude", "gemini_byok", "local"] as const)("%s tells of a reply that could not be longer", async (provider) => {
  // The first call is the counterpart: a reply that ends normally must give `false` and not leave
  // the field out. The second is cut off by the length limit and still counts as `ok`.
  world.script.say("one two").say("one two", { isCutShort: true });
  expect(await ask({ provider })).toMatchObject({ ok: true, isCutShort: false });
  expect(await ask({ provider })).toMatchObject({ ok: true, text: "one two", isCutShort: true });
});

it("takes the end of the stream for the end of the reply where a server gives no reason", async () => {
  // No finish reason is given, only `[DONE]`. The same chunk without that mark is a lost
  // connection in the table above, so the mark alone makes the difference.
  vi.stubGlobal("fetch", async () => new Response('data: {"choices":[{"delta":{"content":"Go"}}]}\n\ndata: [DONE]\n\n'));
  expect(await ask({ provider: "groq" })).toMatchObject({ ok: true, text: "Go", isCutShort: false });
});

it("counts what Claude read from its cache and wrote into it", async () => {
  // Claude reports cached input apart from `input_tokens`, so the three are added: 5 + 900 + 95 =
  // 1000. The stream also claims 0 output tokens although "Hi" arrived. The count then falls back
  // to an estimate of 1, and `exactFromApi` has to be false.
  const usage = { input_tokens: 5, cache_read_input_tokens: 900, cache_creation_input_tokens: 95 };
  const events = [
    { type: "message_start", message: { usage } },
    { type: "content_block_delta", delta: { text: "Hi" } },
    { type: "message_delta", delta: { stop_reason: "end_turn" }, usage: { output_tokens: 0 } },
  ];
  vi.stubGlobal("fetch", async () => new Response(events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join("")));
  expect(await ask({ provider: "claude" })).toMatchObject({ text: "Hi", usage: { inputTokens: 1000, outputTokens: 1, exactFromApi: false } });
});

it("leaves pictures that a model refuses to whoever can describe them", async () => {
  world.script.fail(400, "No endpoints support image input");
  // A model is taken to see pictures until it refuses one. What was learned is kept between calls,
  // so this name is used in no other test.
  expect(takesPictures("openrouter", "blind")).toBe(true);
  // With `canDescribePictures` the refusal is handed back as it is. Without it the call would ask
  // again by itself, as the test below under "asks once more" shows.
  expect(await ask({ provider: "openrouter", model: "blind", messages: [promptWithPicture], canDescribePictures: true })).toMatchObject({ ok: false, status: 400 });
  expect(takesPictures("openrouter", "blind")).toBe(false);
});

it("leaves a busy service alone, and says for how long", async () => {
  // The header counts in seconds, the result in milliseconds: 30 becomes 30,000.
  const fetch = vi.fn(async () => new Response("", { status: 429, statusText: "Too Many Requests", headers: { "retry-after": "30" } }));
  vi.stubGlobal("fetch", fetch);
  expect(await ask({ provider: "groq" })).toMatchObject({ status: 429, retryInMs: 30_000, error: "Groq API error (429): Too Many Requests" });
  // Waiting and asking again are left to the caller.
  expect(fetch).toHaveBeenCalledOnce();
});

describe("asks once more", () => {
  // The last entry of a case looks at the body of the second request, where the thing refused must
  // be gone. The empty object in the first case stands for the system message, which may hold
  // anything.
  it.each<[string, ProviderId, string, (body: unknown) => void]>([
    ["without pictures where a model takes none", "openrouter", "No endpoints support image input", (body) =>
      expect(body).toMatchObject({ messages: [{}, { content: expect.stringContaining("You can't see the pictures") }] })],
    ["without the wish to think less where a model can't think", "local", '"gemma" does not support thinking', (body) =>
      expect(body).not.toHaveProperty("think")],
  ])("%s", async (_case, provider, refusal, check) => {
    world.script.fail(400, refusal).say("A cat");
    // The first refusal was dealt with, so `onError` must not hear of it.
    expect(await ask({ provider, messages: [promptWithPicture] })).toMatchObject({ ok: true, text: "A cat", errors: [] });
    check(world.script.requests[1]?.body);
  });

  it("of a local server that had to be started first", async () => {
    // The real `fetch` is kept before the stub takes its place. The stub passes calls on to it,
    // and would otherwise call itself without end.
    const { fetch } = globalThis;
    let isRunning = false;
    // Until the server runs, the stub rejects with a `TypeError`, as `fetch` does when it can't
    // connect.
    vi.stubGlobal("fetch", (...call: Parameters<typeof fetch>) => (isRunning ? fetch(...call) : Promise.reject(new TypeError())));
    // The assignment does two things: it lets `fetch` through from now on, and its value `true`
    // becomes the `ok` of the answer.
    const ollamaSetDaemonMode = vi.fn(async () => ({ ok: (isRunning = true) }));
    setShellBridge({ ollamaSetDaemonMode } as Partial<ShellBridge> as ShellBridge);
    world.script.say("Awake");
    expect(await ask({ provider: "local" })).toMatchObject({ ok: true, text: "Awake" });
    expect(ollamaSetDaemonMode).toHaveBeenCalledExactlyOnceWith("silent_background");
  });
});

it.each(["ollama", "openai"] as const)("a local server that hasn't been looked at yet is asked as it understands it: %s", async (kind) => {
  // With `ollamaOnline` false nothing is known about the server, so the call has to find out which
  // protocol it speaks. The path in the last line shows the outcome.
  localModelHost.change({ ollamaOnline: false, ollamaEndpoint: world.addresses[kind] });
  world.script.say("Here");
  expect(await ask({ provider: "local", baseUrl: world.addresses[kind] })).toMatchObject({ ok: true, text: "Here" });
  expect(world.script.requests).toMatchObject([{ path: kind === "ollama" ? "/api/chat" : "/v1/chat/completions" }]);
});

// The engine is played by the OpenAI server, and Ollama stands behind it. The first refusal
// concerns pictures, so Ollama is asked and answers. The second concerns length, so the error is
// told and the waiting reply is never fetched. That gives three requests and not four.
it("Ollama gets what the engine for sparse models can't read, but nothing that it would have to shorten", async () => {
  const llamaCppServeModel = async () => ({ ok: true as const, address: world.addresses.openai, apiKey: "engine" });
  setShellBridge({ llamaCppServeModel } as Partial<ShellBridge> as ShellBridge);
  const question = { provider: "local", model: "mixtral:8x7b" } as const;
  world.script.fail(500, "image input is not supported").say("A cat");
  expect(await ask(question)).toMatchObject({ ok: true, text: "A cat" });
  world.script.fail(400, "the request exceeds the available context size").say("Where do I begin?");
  expect(await ask(question)).toMatchObject({ error: "Local model: the request exceeds the available context size" });
  expect(world.script.requests.map(({ provider }) => provider)).toEqual(["openai", "ollama", "openai"]);
  // 20,000 times five characters, 100,000 in all. This call names no model, and its error must
  // tell the owner that the chat is too long instead of sending it shortened.
  const long = { ...prompt, content: "word ".repeat(20_000) };
  expect(await ask({ provider: "local", messages: [long] })).toMatchObject({ error: expect.stringContaining("longer than the context window") });
});

describe("a local server that never answers", () => {
  // The outer `beforeEach` runs first, so the servers have started on the real clock before it is
  // replaced here.
  beforeEach(() => {
    vi.useFakeTimers();
    // This promise settles only through its signal. A time limit that gave up without aborting the
    // request would leave it hanging.
    vi.stubGlobal("fetch", (_address: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_resolve, reject) => signal.addEventListener("abort", () => reject(signal.reason))));
  });

  // A message with a picture is granted ten seconds more than one without.
  it.each([[35, prompt], [45, promptWithPicture]])("is given up after %i s", async (seconds, message) => {
    // Not awaited yet: the call can't end before the clock is moved in the next line.
    const answer = ask({ provider: "local", messages: [message] });
    // The async form also lets promises run between the timers. The call has several awaits before
    // it sets its time limit, which would otherwise not exist yet when the clock moves.
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    expect(await answer).toMatchObject({ error: `Local model timed out after ${seconds}s waiting for initial response.` });
  });

  it("is left at once when the owner stops", async () => {
    const stop = new AbortController();
    const answer = ask({ provider: "local", signal: stop.signal });
    // Long enough for the call to get to its request, and far below the 35 seconds, so that only
    // the owner's stop can have ended it.
    await vi.advanceTimersByTimeAsync(1000);
    stop.abort();
    expect(await answer).toMatchObject({ isAborted: true, errors: [] });
  });
});
