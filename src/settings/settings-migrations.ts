import { keyValueStore } from "#platform/storage/key-value-store.ts";
import type { StoredFields } from "./stored-fields.ts";

interface Migration {
  /** The key that holds "true" once it has run. */
  flag: string;
  change(stored: StoredFields): StoredFields;
}

const migrations: readonly Migration[] = [
  {
    flag: "vyra_v2_essential_voice_and_full_browser_migrated",
    change: () => ({ speechVerbosity: 2, browserLaunchMode: "always_full", allowHeadlessBackgroundBrowser: false }),
  },
  {
    flag: "vyra_v3_gemini_38_and_local_voice_migrated",
    change({ activeProvider = "gemini", activeModel }) {
      // Other providers have a "2.5" in their names too, and a default model of their own.
      const isGemini = activeProvider === "gemini" || activeProvider === "gemini_byok";
      const isOutdated = !activeModel || String(activeModel).includes("2.5");
      return isGemini && isOutdated ? { activeModel: "gemini-3.8-flash" } : {};
    },
  },
  {
    flag: "vyra_v5_lock_aoede_af_heart_voice",
    change() {
      keyValueStore.remove("daravor_face_voice_map_v1");
      return {
        ttsEngine: "gemini",
        geminiVoice: "Aoede",
        kokoroVoice: "af_heart",
        botPersonality: "flirty_pro",
        personality: "flirty_pro",
      };
    },
  },
];

/** Changes what an older version stored, each time once a store; the same object when there is nothing to do. */
export function migrateSettings(stored: StoredFields): StoredFields {
  const due = migrations.filter(({ flag }) => keyValueStore.read(flag) !== "true");
  if (due.length === 0) return stored;
  const migrated = due.reduce((fields, { change }) => ({ ...fields, ...change(fields) }), stored);
  markAsMigrated();
  return migrated;
}

/** Settings that this version stored are the owner's choices: no migration may change them. */
export function markAsMigrated(): void {
  for (const { flag } of migrations) if (keyValueStore.read(flag) !== "true") keyValueStore.write(flag, "true");
}
