/*
 * Enrols, lists, matches and forgets voices, each kept as a vector with its own similarity
 * threshold. Samples go through `locate` to become vectors. Enrolment averages these and derives
 * the threshold from how well the samples agree, and matching compares a new vector with the
 * stored ones by cosine similarity. The whole list is one JSON text under a single vault secret,
 * so each change loads or replaces it as a whole. Nothing is cached between calls.
 */
import { z } from "zod";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import type { VoiceChannels } from "#common/operations/voice-operations.ts";
import { outcomeOf } from "../operations/outcome-of.ts";

type Secrets = Pick<VaultOperations, "vaultLoadSettingsSecrets" | "vaultSaveSettingsSecrets">;

const voiceprintSchema = z.object({
  ownerLabel: z.string(),
  utteranceCount: z.number(),
  place: z.array(z.number()),
  /** Who is less alike is somebody else. */
  leastSimilarity: z.number(),
});
type Voiceprint = z.infer<typeof voiceprintSchema>;

const secretName = "voiceprints";
/** One voice never sounds the same twice, and a short sentence tells less of it than the recorded ones. */
const allowance = 0.25;
/**
 * These bound the threshold that a voice gets. The upper one is also the least likeness that
 * enrolment samples need to their common middle.
 */
const [lowestBar, highestBar] = [0.3, 0.5];

/** The voices that the studio listens to, each as a place among all voices. They stand in the vault: nobody can change his voice as he does a password. */
export function voiceprintFamily(secrets: Secrets, locate: (samples: Float32Array) => Promise<number[]>): () => VoiceChannels {
  const operations: VoiceChannels = {
    "bot-voice:voiceprint-enroll": ({ ownerLabel, utterances }) => outcomeOf(async () => {
      const places: number[][] = [];
      // The recordings are located one after another, so the process gets one request at a time
      // from here.
      for (const { samples } of utterances) places.push(await locate(Float32Array.from(samples)));
      const place = middleOf(places);
      // The worst sample decides: one that strays spoils the enrolment, however well the others
      // agree.
      const leastAlike = Math.min(...places.map((each) => similarity(each, place)));
      if (leastAlike < highestBar) throw new Error("The samples don't sound like one voice. Try again where it is quiet, and speak all three yourself.");
      // With a worst sample of 0.9 the threshold is 0.65 cut to 0.5, with 0.7 it is 0.45, and with
      // 0.5 it is 0.25 raised to 0.3.
      const leastSimilarity = Math.min(highestBar, Math.max(lowestBar, leastAlike - allowance));
      // Enrolling a label again replaces its old voice instead of adding a second.
      const others = (await load()).filter((known) => known.ownerLabel !== ownerLabel);
      const profile = { ownerLabel, utteranceCount: utterances.length };
      await save([...others, { ...profile, place, leastSimilarity }]);
      return { profile };
    }),

    async "bot-voice:voiceprint-status"() {
      // The vector and the threshold stay behind: callers get the label and the count.
      return { profiles: (await load()).map(({ ownerLabel, utteranceCount }) => ({ ownerLabel, utteranceCount })) };
    },

    "bot-voice:voiceprint-match": ({ utterance }) => outcomeOf(async () => {
      const known = await load();
      if (known.length === 0) throw new Error("No voice has been enrolled.");
      const place = await locate(Float32Array.from(utterance.samples));
      // Each voice is held to its own threshold. The similarity returned below is the highest of
      // all, which needn't belong to the voice that matched.
      const isOwner = known.some((voice) => similarity(voice.place, place) >= voice.leastSimilarity);
      return { isOwner, similarity: Math.max(...known.map((voice) => similarity(voice.place, place))) };
    }),

    "bot-voice:voiceprint-forget": () => outcomeOf(async () => {
      await save([]);
      return {};
    }),
  };
  return () => operations;

  async function load(): Promise<Voiceprint[]> {
    const stored = (await secrets.vaultLoadSettingsSecrets())[secretName];
    return stored ? z.array(voiceprintSchema).parse(JSON.parse(stored)) : [];
  }

  function save(voiceprints: Voiceprint[]): Promise<void> {
    // An empty list is saved as an empty text, which `load` reads as no voices.
    return secrets.vaultSaveSettingsSecrets({ [secretName]: voiceprints.length > 0 ? JSON.stringify(voiceprints) : "" });
  }
}

/** Long recordings count no more than short ones. */
function middleOf(places: readonly number[][]): number[] {
  // Scaling each vector to length 1 makes its direction count and not its size.
  const directions = places.map((place) => place.map((value) => value / lengthOf(place)));
  return (places[0] ?? []).map((_, index) => directions.reduce((sum, direction) => sum + (direction[index] ?? 0), 0) / places.length);
}

function similarity(one: readonly number[], other: readonly number[]): number {
  // This is the cosine: 1 for the same direction, 0 for unrelated ones.
  return one.reduce((sum, value, index) => sum + value * (other[index] ?? 0), 0) / (lengthOf(one) * lengthOf(other));
}

function lengthOf(place: readonly number[]): number {
  // A vector of zeros gets length 1, so dividing by it gives 0 and not NaN.
  return Math.hypot(...place) || 1;
}
