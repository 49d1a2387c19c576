import { hostOf, parseWebAddress } from "#common/net/address.ts";
import type { WebAiProviderId } from "../consult-types.ts";

/** Where a chat page keeps what a question needs, as selectors. Each site changes them now and then. */
export interface ChatParts {
  composer: string;
  /** Each of the assistant's answers, in their order. */
  answers: string;
  /** Shown only while the assistant thinks or writes. */
  busySigns?: string;
  /** What a long research tells of its state. */
  research?: string;
}

interface WebAiProvider extends ChatParts {
  name: string;
  /** A host that begins with a dot stands for its subdomains. */
  hosts: string[];
  /** Opens a new conversation. */
  home: string;
}

export const webAiProviders: Record<WebAiProviderId, WebAiProvider> = {
  gemini: {
    name: "Gemini",
    hosts: ["gemini.google.com"],
    home: "https://gemini.google.com/app",
    composer: "rich-textarea [contenteditable='true']",
    answers: "model-response message-content",
    research: "deep-research-immersive-panel [role='status'], thinking-panel [role='status']",
  },
  aistudio: {
    name: "AI Studio",
    hosts: ["aistudio.google.com"],
    home: "https://aistudio.google.com/",
    composer: "ms-prompt-input-wrapper textarea, ms-autosize-textarea textarea",
    answers: "ms-chat-turn [data-turn-role='Model'] .turn-content",
  },
  chatgpt: {
    name: "ChatGPT",
    hosts: ["chatgpt.com", ".chatgpt.com", "chat.openai.com"],
    home: "https://chatgpt.com/",
    composer: "#prompt-textarea",
    answers: "[data-message-author-role='assistant']",
    busySigns: ".result-thinking, .result-streaming",
  },
  claude: {
    name: "Claude",
    hosts: ["claude.ai", ".claude.ai"],
    home: "https://claude.ai/new",
    composer: ".ProseMirror[contenteditable='true']",
    answers: ".font-claude-response, .font-claude-message",
    busySigns: "[data-is-streaming='true']",
  },
  perplexity: {
    name: "Perplexity",
    hosts: ["perplexity.ai", "www.perplexity.ai"],
    home: "https://www.perplexity.ai/",
    composer: "#ask-input",
    answers: "[id^='markdown-content']",
  },
  grok: {
    name: "Grok",
    hosts: ["grok.com", ".grok.com"],
    home: "https://grok.com/",
    composer: "form .ProseMirror[contenteditable='true'], form textarea",
    answers: ".response-content-markdown",
  },
  deepseek: {
    name: "DeepSeek",
    hosts: ["chat.deepseek.com"],
    home: "https://chat.deepseek.com/",
    composer: "#chat-input, textarea",
    answers: ".ds-message > .ds-markdown",
  },
};

/** Without a provider of its own, a text belongs to this one. */
const usualProvider = "gemini" satisfies WebAiProviderId;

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
  const named = namesInOrder.find(([word]) => name.includes(word))?.[1];
  if (named) return webAiProviders[named].home;
  return isWebAiChatUrl(currentUrl) ? currentUrl : webAiProviders[usualProvider].home;
}

/** Whom a name or an address means; without one, the chat that is in front. */
export function findProvider(nameOrAddress: string, currentUrl: string): WebAiProviderId {
  const name = nameOrAddress.trim().toLowerCase();
  return providerIds.find((id) => id === name) ?? detectWebAiProvider(defaultWebAiChatUrl(name, currentUrl)) ?? usualProvider;
}

const providerIds = Object.keys(webAiProviders) as WebAiProviderId[];
const namesInOrder: readonly (readonly [string, WebAiProviderId])[] = [
  ["claude", "claude"], ["chatgpt", "chatgpt"], ["openai", "chatgpt"], ["perplexity", "perplexity"], ["aistudio", "aistudio"],
];
