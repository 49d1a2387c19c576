import { keyInLine } from "#common/vault/key-in-line.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";

/** Whose key a text is. */
export interface ProviderKeyDetection {
  /** Null while the text is no key of a known form. */
  providerId: ProviderId | null;
  providerLabel: string;
  /** The model to use with the key. */
  defaultModel: string;
  validFormat: boolean;
  /** One line for the owner. */
  hint: string;
}

type KeyForm = Omit<ProviderKeyDetection, "validFormat"> & { form: RegExp };

/** The first that fits counts: Claude's and OpenRouter's keys begin as OpenAI's do. */
const keyForms: readonly KeyForm[] = [
  {
    form: /^AIza[\w-]{20,}$/,
    providerId: "gemini_byok",
    providerLabel: "Google Gemini",
    defaultModel: "gemini-3.8-flash",
    hint: "Detected Google Gemini key → defaults to gemini-3.8-flash (fast coding & multimodal).",
  },
  {
    form: /^sk-ant-[\w-]{20,}$/,
    providerId: "claude",
    providerLabel: "Anthropic Claude",
    defaultModel: "claude-sonnet-4-6",
    hint: "Detected Anthropic Claude key → ready for deep coding & architecture review.",
  },
  {
    form: /^sk-or-(?:v1-)?[\w-]{20,}$/,
    providerId: "openrouter",
    providerLabel: "OpenRouter",
    defaultModel: "google/gemini-3.8-flash",
    hint: "Detected OpenRouter key → unlocks 200+ models through a single key.",
  },
  {
    form: /^gsk_[\w-]{20,}$/,
    providerId: "groq",
    providerLabel: "Groq Ultra-Fast",
    defaultModel: "llama-3.3-70b-versatile",
    hint: "Detected Groq key → sub-second high-speed inference.",
  },
  {
    form: /^sk-(?:proj-|svcacct-)?[\w-]{20,}$/,
    providerId: "openai",
    providerLabel: "OpenAI",
    defaultModel: "gpt-5.4",
    hint: "Detected OpenAI key → ready for chat, coding, and Review Council.",
  },
];

/** Of a copied line or sentence, the key that is known by its form, as in "Your key: sk-…"; else what a line for a key holds. */
export function keyInPastedLine(text: string): string {
  const parts = text.split(/[\s"'`“”„‘’«»<>(){}:=;,\p{Cf}]+/u).map((part) => part.replace(/\.$/, ""));
  const [known, another] = parts.filter((part) => keyForms.some(({ form }) => form.test(part)));
  return known && !another ? known : keyInLine(text).replace(/^(?:Authorization:\s*)?Bearer\s+(?=\S)/i, "");
}

/** Long enough for a key, yet none of a known form. A shorter text is still being typed. */
export function isUnknownKey(text: string): boolean {
  return text.trim().length >= 20 && !detectProviderFromApiKey(text).validFormat;
}

/** `chosen` is the owner's word: some providers' keys look like another's, or like nobody's. */
export function detectProviderFromApiKey(text: string, chosen: ProviderId | null = null): ProviderKeyDetection {
  const key = text.trim();
  const none = { providerId: null, defaultModel: "", validFormat: false };
  if (!key) {
    const hint = "Paste any Gemini, Claude, OpenAI, OpenRouter, or Groq API key — Vyra Bot detects it automatically.";
    return { ...none, providerLabel: "Not Set", hint };
  }
  const known = keyForms.find(({ form }) => form.test(key));
  if (chosen && chosen !== known?.providerId) {
    const { name, defaultModel } = ProviderCatalog[chosen];
    return { providerId: chosen, providerLabel: name, defaultModel, validFormat: true, hint: `It will be used as a key for ${name}.` };
  }
  if (!known) {
    const hint = "This key's prefix is not recognised yet. Keys begin with AIza, sk-ant-, sk-or-, gsk_ or sk-.";
    return { ...none, providerLabel: "Unrecognized Key Format", hint };
  }
  const { form: _, ...provider } = known;
  return { ...provider, validFormat: true };
}
