import type { ProviderId } from "./app-settings.ts";
import { BrandConfig, isCloudGatewayConnected } from "./brand-config.ts";

export interface ProviderCatalogEntry {
  id: ProviderId;
  /** Also the beginning of the provider's error texts. */
  name: string;
  defaultModel: string;
  /** "" where the provider can't be reached. */
  defaultBaseUrl: string;
  /** Where the provider serves a few models only. */
  models?: readonly string[];
  /** Some of many, such as the price list names: the owner can type any other. */
  knownModels?: readonly string[];
  /** Where it hands out its keys. */
  keyPage?: string;
}

/** Those that a chat can be had with. */
export const geminiModels: readonly string[] = ["gemini-3.8-flash", "gemini-4-argon", "gemini-3.5-flash-lite", "gemini-3.1-flash-lite"];

export const ProviderCatalog: Record<ProviderId, ProviderCatalogEntry> = {
  gemini: {
    id: "gemini",
    name: "Managed Gemini",
    defaultModel: "gemini-3.8-flash",
    defaultBaseUrl: isCloudGatewayConnected() ? `${BrandConfig.activeCloudGatewayUrl}/v1/ai/chat` : "",
    models: geminiModels,
  },
  gemini_byok: {
    id: "gemini_byok",
    name: "Google Gemini",
    defaultModel: "gemini-3.8-flash",
    defaultBaseUrl: "https://generativelanguage.googleapis.com",
    keyPage: "https://aistudio.google.com/apikey",
    models: geminiModels,
  },
  claude: {
    id: "claude",
    name: "Claude",
    defaultModel: "claude-sonnet-4-6",
    defaultBaseUrl: "https://api.anthropic.com",
    keyPage: "https://console.anthropic.com/settings/keys",
    knownModels: ["claude-sonnet-4-6", "claude-opus-5"],
  },
  openai: {
    id: "openai",
    name: "OpenAI",
    defaultModel: "gpt-5.4",
    defaultBaseUrl: "https://api.openai.com/v1",
    keyPage: "https://platform.openai.com/api-keys",
    knownModels: ["gpt-5.4", "gpt-4.1", "gpt-4o", "gpt-4o-mini"],
  },
  openrouter: {
    id: "openrouter",
    name: "OpenRouter",
    defaultModel: "google/gemini-3.8-flash",
    defaultBaseUrl: "https://openrouter.ai/api/v1",
    keyPage: "https://openrouter.ai/keys",
    knownModels: ["google/gemini-3.8-flash", "openai/gpt-5.4"],
  },
  groq: {
    id: "groq",
    name: "Groq",
    defaultModel: "llama-3.3-70b-versatile",
    defaultBaseUrl: "https://api.groq.com/openai/v1",
    keyPage: "https://console.groq.com/keys",
    knownModels: ["llama-3.3-70b-versatile", "llama-3.1-8b-instant"],
  },
  deepseek: {
    id: "deepseek",
    name: "DeepSeek",
    defaultModel: "deepseek-chat",
    defaultBaseUrl: "https://api.deepseek.com",
    knownModels: ["deepseek-chat", "deepseek-reasoner"],
  },
  local: {
    id: "local",
    name: "Local model",
    defaultModel: "gemma4:e4b-it-qat",
    defaultBaseUrl: "http://127.0.0.1:11434/v1",
  },
};
