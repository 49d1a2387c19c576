/*
 * Builds a complete settings object from raw stored fields and separately kept secrets. Top-level
 * fields are parsed one by one, so an unreadable one gives way to its default while the others
 * hold; provider entries go through the same sieve. Secrets are then laid over the result by
 * place. Last, the fields that hang on one another are settled: model, guarded mode and launch
 * mode. Nothing is written or remembered between calls.
 */
import type { z } from "zod";
import { isRecord } from "#common/is-record.ts";
import { providerSettingsSchema, settingsSchema, type AppSettings, type ProviderId } from "./app-settings.ts";
import { defaultSettings } from "./default-settings.ts";
import { geminiModels } from "./provider-catalog.ts";
import { replaceSecrets, type Secrets } from "./secret-fields.ts";
import type { StoredFields } from "./stored-fields.ts";

const argonNames = new Set(["argon-4", "gemini-3.8-pro", "gemini-4-argon"]);
const knownGeminiModels = new Set([...geminiModels, "gemini-3.8-live"]);

/** The settings in force: the defaults, over them what is stored, and the secrets, which are kept elsewhere. */
export function readSettings(stored: StoredFields, secrets: Secrets): AppSettings {
  // With `providers` taken out of the schema, they would pass here unparsed like an unknown field;
  // the spread below puts the result of `readProviders` in their place.
  const fields = readableFields(settingsSchema.omit({ providers: true }), stored);
  const settings = replaceSecrets(
    { ...defaultSettings, ...fields, providers: readProviders(stored["providers"]) },
    (place, old) => secrets[place] ?? old,
  );
  const { activeProvider, providers, allowHeadlessBackgroundBrowser } = settings;
  // Either of the two is enough, and both are then set from this one value, so they can't
  // contradict each other.
  const isGuarded = settings.autonomyGear === "guarded" || settings.browserSafeMode;
  return {
    ...settings,
    // The managed models take no key, and their address is the build's.
    providers: { ...providers, gemini: { ...providers.gemini, apiKey: "", baseUrl: defaultSettings.providers.gemini.baseUrl } },
    activeModel: usableModel(activeProvider, fields.activeModel?.trim() ?? "", providers[activeProvider].defaultModel),
    autonomyGear: isGuarded ? "guarded" : "autonomous_standard",
    browserSafeMode: isGuarded,
    browserLaunchMode: allowHeadlessBackgroundBrowser ? fields.browserLaunchMode || "smart_auto" : "always_full",
  };
}

function usableModel(provider: ProviderId, model: string, providerDefault: string): string {
  if (provider === "gemini" || provider === "gemini_byok") {
    if (argonNames.has(model)) return "gemini-4-argon";
    return knownGeminiModels.has(model) ? model : defaultSettings.activeModel;
  }
  const isWithdrawn = model.includes("gemini-2.") || model.includes("gemini-1.");
  // For "google/gemini-2.5-pro" under OpenRouter the first part is "", so the provider's own
  // default model is taken.
  return (isWithdrawn ? "" : model) || providerDefault || defaultSettings.activeModel;
}

function readProviders(stored: unknown): AppSettings["providers"] {
  const entries = Object.entries(isRecord(stored) ? stored : {}).map(([id, entry]) => {
    const known = defaultSettings.providers[id as ProviderId];
    // Defaults lie underneath, so a stored entry may be partial. An id without defaults keeps just
    // its own fields, and an entry that is no record adds nothing.
    return [id, { ...known, ...(isRecord(entry) && readableFields(providerSettingsSchema, entry)) }];
  });
  return { ...defaultSettings.providers, ...Object.fromEntries(entries) };
}

/** Leaves out what another version stored in a form that this one can't use; fields it doesn't know stay. */
function readableFields<Schema extends z.ZodObject>(schema: Schema, stored: StoredFields): Partial<z.infer<Schema>> {
  const known = new Map<string, z.ZodType>(Object.entries(schema.shape));
  const readable = Object.entries(stored).flatMap(([name, value]) => {
    const read = known.get(name)?.safeParse(value) ?? { success: true, data: value };
    return read.success ? [[name, read.data]] : [];
  });
  return Object.fromEntries(readable) as Partial<z.infer<Schema>>;
}
