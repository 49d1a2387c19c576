/*
 * Turns a reference into a spec by asking Gemini, with a general spec to fall back on. The general
 * one is built first, and whatever usable fields the answer holds are laid over it. The prompt is
 * scrubbed of sensitive text before it is sent, and an embedded file travels beside it as inline
 * data. A null from the request means that the general spec is returned as it stands.
 */
import { z } from "zod";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { geminiCountsOf, geminiReplySchema, geminiTextOf } from "#models/clients/gemini.ts";
import { estimateTokens, tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { request } from "#platform/http/request.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { providerAddress } from "#settings/provider-address.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ReferenceSpec } from "../project-lists.ts";

export interface Reference {
  title: string;
  /** "image", "webpage" or "document". */
  mediaType: string;
  mimeType?: string;
  dataUrl?: string;
  textContent?: string;
  userNotes?: string;
}

const model = "gemini-3.8-flash";
const longestWaitMs = 60_000;
/**
 * In characters; a longer text is cut off here before it enters the prompt.
 */
const longestText = 4000;
/**
 * A trimmed key with fewer characters counts as no key, and no request is made.
 */
const shortestKey = 15;

/**
 * A list of the wrong shape becomes undefined instead of failing the whole answer. If the colours
 * come as one string, they are dropped while a good summary stays.
 */
const texts = z.array(z.string()).optional().catch(undefined);
const foundSchema = z.object({
  summary: z.string().trim().min(1).optional().catch(undefined),
  layoutAndComponents: texts, colorPaletteHex: texts, typographyNotes: texts, apiOrSchemaNotes: texts, acceptanceCriteria: texts,
});

/** What a reference asks of the app that is built after it. Without an answer, what can be said of any. */
export async function extractReferenceSpecWithGemini(reference: Reference): Promise<ReferenceSpec> {
  const { title, mediaType, userNotes } = reference;
  const general: ReferenceSpec = {
    summary: userNotes || `Multimodal ${mediaType} reference "${title}" ingested into docs/references/.`,
    layoutAndComponents: ["Responsive container layout", "Component hierarchy linked to ARCHITECTURE.md"],
    colorPaletteHex: ["#0A0B0E", "#6366F1", "#10B981"],
    typographyNotes: ["System UI / Inter sans-serif hierarchy"],
    acceptanceCriteria: [`Match visual & functional structure of ${title}`],
    extractedAt: Date.now(),
    modelUsed: model,
  };
  // Null is no object, so it fails the schema and leaves `found` undefined. An empty object
  // passes, and then the general values fill in.
  const { data: found } = foundSchema.safeParse(await askGemini(reference));
  if (!found) return general;
  // An empty list from the model stands, as `??` replaces just what is missing. The API notes have
  // no general counterpart and become an empty list.
  return {
    ...general,
    summary: found.summary ?? general.summary,
    layoutAndComponents: found.layoutAndComponents ?? general.layoutAndComponents,
    colorPaletteHex: found.colorPaletteHex ?? general.colorPaletteHex,
    typographyNotes: found.typographyNotes ?? general.typographyNotes,
    apiOrSchemaNotes: found.apiOrSchemaNotes ?? [],
    acceptanceCriteria: found.acceptanceCriteria ?? general.acceptanceCriteria,
    extractedAt: Date.now(),
  };
}

/** The JSON of its answer. Null without a key, where nothing may leave, and for every failure. */
async function askGemini(reference: Reference): Promise<unknown> {
  const settings = loadSettings();
  const { apiKey, baseUrl } = settings.providers.gemini_byok;
  if (apiKey.trim().length < shortestKey || isLocalOnly(settings)) return null;
  // Kept in a variable because the token estimate below needs the same text.
  const prompt = promptFor(reference);
  const result = await request(`${providerAddress("gemini_byok", baseUrl)}/v1beta/models/${model}:generateContent`, {
    method: "POST",
    headers: { "Content-Type": "application/json", "x-goog-api-key": apiKey.trim() },
    body: JSON.stringify({
      contents: [{ role: "user", parts: [{ text: prompt }, ...dataPartOf(reference)] }],
      generationConfig: { thinkingConfig: { thinkingLevel: "low" }, maxOutputTokens: 4096, responseMimeType: "application/json" },
    }),
    signal: AbortSignal.timeout(longestWaitMs),
    via: "host",
    isOwnersAddress: true,
  });
  if (!result.ok) return null;
  // Covers a reply of an unexpected shape as well as text that isn't JSON. Usage is recorded
  // before the text is parsed, so tokens spent on an unreadable answer still count.
  try {
    const reply = geminiReplySchema.parse(await result.response.json());
    const text = geminiTextOf(reply);
    const { exactInputTokens, exactOutputTokens } = geminiCountsOf(reply);
    tokenUsageMeter.recordAuxiliaryUsage({
      provider: "gemini_byok", model, inputTokens: exactInputTokens ?? estimateTokens(prompt), outputTokens: exactOutputTokens ?? estimateTokens(text),
    });
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/**
 * Missing notes or text leave no blank line. Scrubbing comes after the joining, so it covers
 * title, notes and excerpt alike.
 */
function promptFor({ title, mediaType, userNotes, textContent }: Reference): string {
  const lines = [
    `Analyze this reference asset ("${title}", type: ${mediaType}) for an autonomous software architecture specification.`,
    userNotes && `User context: ${userNotes}`,
    textContent && `Extracted text excerpt:\n${textContent.slice(0, longestText)}`,
    'Return strict JSON with keys: "summary" (string), "layoutAndComponents" (string[]), "colorPaletteHex" (string[]), "typographyNotes" (string[]), "apiOrSchemaNotes" (string[]), "acceptanceCriteria" (string[]).',
  ];
  return scrubSensitiveText(lines.filter(Boolean).join("\n")).scrubbedText;
}

/**
 * "data:image/webp;base64,UklG" gives the type image/webp and the data "UklG". The type in the URL
 * goes before `mimeType`. Without a base64 part the list is empty, and the request carries the
 * prompt alone.
 */
function dataPartOf({ dataUrl = "", mimeType = "image/png" }: Reference) {
  const [head = "", data] = dataUrl.split("base64,", 2);
  return data ? [{ inlineData: { mimeType: /^data:([^;,]+)/.exec(head)?.[1] ?? mimeType, data } }] : [];
}
