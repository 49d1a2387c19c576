// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { toasts } from "../../../kit/overlays/show-toast.ts";
import { detectProviderFromApiKey, keyInPastedLine } from "./detect-provider-key.ts";
import { offerKeyBack } from "./offer-key-back.ts";
import { answerWith, changeProvider, chooseModel, goOnAsBefore, modelNamed, saveDetectedProviderKey, withDetectedKey } from "./provider-changes.ts";

const body = (length: number) => "a1_-B".repeat(5).slice(0, length);

test.each([
  [` AIza${body(20)}\n`, "gemini_byok"],
  [`sk-ant-${body(20)}`, "claude"],
  [`sk-ant-${body(16)}`, "openai"],
  [`sk-ant-${body(15)}`, null],
  [`sk-or-v1-${body(20)}`, "openrouter"],
  [`sk-or-${body(20)}`, "openrouter"],
  [`gsk_${body(20)}`, "groq"],
  [`gsk_${body(19)}`, null],
  [`GSK_${body(20)}`, null],
  [`sk-proj-${body(20)}`, "openai"],
  [`sk-${body(19)}`, null],
  [`sk-${body(20)}.${body(5)}`, null],
  [`sk-${body(20)} ${body(5)}`, null],
  ["  ", null],
])("%j is a key of %s", (text, providerId) => {
  const detection = detectProviderFromApiKey(text);
  expect([detection.providerId, detection.validFormat, detection.defaultModel !== ""]).toEqual([providerId, !!providerId, !!providerId]);
});

test.each([`OPENAI_API_KEY=sk-${body(20)}`, `export OPENAI_API_KEY = "sk-${body(20)}";`, `$env:OPENAI_API_KEY="sk-${body(20)}"`, `'sk-${body(20)}'\n`, `„sk-${body(20)}\u200b“`, `Your key: sk-${body(20)}.`, `"apiKey": "sk-${body(20)}",`, `Authorization: Bearer sk-${body(20)}`, `sk-${body(20)}`])("%s holds a key", (line) => {
  expect(keyInPastedLine(line)).toBe(`sk-${body(20)}`);
  expect(keyInPastedLine("Bearer own-token")).toBe("own-token");
});

test("a new key of the provider that answers already brings its model along", () => {
  const before = { ...defaultSettings, activeProvider: "openai" as const, activeModel: "gpt-4o" };
  const { activeProvider, activeModel, providers } = withDetectedKey(before, ` sk-${body(20)} `);
  expect([activeProvider, activeModel, providers.openai.apiKey, providers.openai.defaultModel])
    .toEqual(["openai", "gpt-5.4", `sk-${body(20)}`, "gpt-5.4"]);
});

test("a model is chosen by the name that its provider knows", async () => {
  const choose = async (typed: string) => chooseModel("openai", typed).then(() => loadSettings().providers.openai.defaultModel);
  expect([await choose("GPT 4o mini"), await choose("ft:gpt-4o:Tea"), await choose(" ")]).toEqual(["gpt-4o-mini", "ft:gpt-4o:Tea", "gpt-5.4"]);
  expect(modelNamed("local", "ollama run qwen3:8b ")).toBe("qwen3:8b");
});

test("the key that others have replaced can be brought back", async () => {
  const keyNow = () => loadSettings().providers.openai.apiKey;
  for (const apiKey of ["good", "wrong", "wrong too"]) {
    const before = keyNow();
    await changeProvider("openai", { apiKey });
    offerKeyBack("openai", before);
  }
  toasts.getState().at(-1)?.undo?.();
  expect(keyNow()).toBe("good");
});

test("a key that doesn't work takes no chat from who has answered until now", async () => {
  const tryKey = async () => {
    const before = { ...loadSettings(), isAwaitingSecrets: false };
    await saveDetectedProviderKey(`sk-ant-${body(20)}`);
    return [await goOnAsBefore(before, "claude"), loadSettings().activeProvider, loadSettings().activeModel];
  };
  await changeProvider("openai", { apiKey: "" });
  await answerWith("openai", "gpt-4o");
  expect((await tryKey()).slice(0, 2)).toEqual(["", "claude"]);
  await changeProvider("openai", { apiKey: "good" });
  await answerWith("openai", "gpt-4o");
  expect(await tryKey()).toEqual(["OpenAI", "openai", "gpt-4o"]);
});
