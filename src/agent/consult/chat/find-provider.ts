import { hostOf, parseWebAddress } from "#common/net/address.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { webAiProviders, type WebAiProviderId } from "#settings/web-ai-providers.ts";

/** They bear the names of chats, and are none. */
const codingPrograms = / (?:claude code|gemini cli)(?= )/g;

/** Without a provider of its own, a text belongs to this one. */
const usualProvider = "gemini" satisfies WebAiProviderId;
const providerIds = Object.keys(webAiProviders) as WebAiProviderId[];

/** Whose chat an address opens. */
export function detectWebAiProvider(address: string): WebAiProviderId | undefined {
  const url = parseWebAddress(address);
  const host = url ? hostOf(url) : "";
  const isHere = (known: string) => (known.startsWith(".") ? host.endsWith(known) : host === known);
  return providerIds.find((id) => webAiProviders[id].hosts.some(isHere));
}

export function isWebAiChatUrl(address: string): boolean {
  return detectWebAiProvider(address) !== undefined;
}

/** The page that a name stands for. An address stands for itself. */
export function defaultWebAiChatUrl(nameOrAddress: string, currentUrl = ""): string {
  if (/^https?:\/\//i.test(nameOrAddress.trim())) return nameOrAddress;
  const name = nameOrAddress.toLowerCase();
  const named = providerIds.find((id) => webAiProviders[id].calledAs?.some((word) => name.includes(word)));
  if (named) return webAiProviders[named].home;
  return isWebAiChatUrl(currentUrl) ? currentUrl : webAiProviders[usualProvider].home;
}

/** Whom a name or an address means; without one, the chat that is in front. */
export function findProvider(nameOrAddress: string, currentUrl: string): WebAiProviderId {
  return findNamedProvider(nameOrAddress) ?? detectWebAiProvider(defaultWebAiChatUrl(nameOrAddress, currentUrl)) ?? usualProvider;
}

function findNamedProvider(nameOrAddress: string): WebAiProviderId | undefined {
  const isAddress = /^\S+[./]\S+$/.test(nameOrAddress.trim());
  return isAddress ? detectWebAiProvider(nameOrAddress) : providerIds.find((id) => isProviderNamed(id, nameOrAddress));
}

/** Why nobody can be asked there; "" for a chat that the studio knows, and where none is named. No other one answers in its place. */
export function explainUnknownChat(nameOrAddress: string): string {
  if (!nameOrAddress.trim() || saysNothing(nameOrAddress) || findNamedProvider(nameOrAddress)) return "";
  const known = providerIds.map((id) => webAiProviders[id].name).join(", ");
  return `⚠️ Nobody was asked: consult_web_ai can't write to "${nameOrAddress.trim()}", only to ${known}. If the owner wants that one, open its page, write the question there and read the answer yourself.`;
}

/** Whether a text speaks of this very chat, as in "Ask Chat GPT what it thinks". */
export function isProviderNamed(id: WebAiProviderId, text: string): boolean {
  const said = wordsAsSpoken(text);
  return namesOf(id).some((called) => said.includes(` ${called.toLowerCase()} `));
}

function wordsAsSpoken(text: string): string {
  // "GPT5"
  return ` ${wordsIn(text.replace(/(?<=\p{L})(?=\d)/gu, " ")).join(" ")} `.replace(codingPrograms, " ");
}

export function namesOf(id: WebAiProviderId): string[] {
  const { name, calledAs = [] } = webAiProviders[id];
  // Many write "Chat GPT".
  const spaced = name.replace(/(?<=[a-z])(?=[A-Z])/, " ");
  return [id, name, spaced, ...calledAs];
}
