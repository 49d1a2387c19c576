import { z } from "zod";
import { sampleRate } from "#common/voice/speech-models.ts";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

/** The models that speech needs on this machine: the local voice in two sizes, the recogniser, and the one that knows the owner by his voice. */
const speechModelIdSchema = z.enum(["kokoro-q8", "kokoro-fp32", "whisper", "voiceprint"]);
export type SpeechModelId = z.infer<typeof speechModelIdSchema>;

export interface SpeechModelState {
  id: SpeechModelId;
  /** Its whole download. */
  bytes: number;
  /** What is here of it; after a broken download it goes on from there. */
  receivedBytes: number;
  isInstalled: boolean;
  isDownloading: boolean;
  /** Why the last download has ended without the model. */
  error?: string;
}

const synthesisSchema = z.object({
  text: z.string().min(1).max(5000),
  voice: z.string(),
  speed: z.number(),
  isWhisper: z.boolean(),
  emotion: z.string(),
  /** "high" for the sentence that is about to sound: it goes before all that is only rendered ahead. */
  priority: z.enum(["high", "prefetch"]),
});
export type KokoroSynthesisRequest = z.infer<typeof synthesisSchema>;

export interface VoiceOperations {
  speechModelList(): Promise<SpeechModelState[]>;
  /** Downloads it, or goes on with a broken download; answers when it is there. "onSpeechModelProgress" tells how far that is. */
  speechModelDownload(id: SpeechModelId): Promise<Outcome>;
  /** What has come of it is kept. */
  speechModelCancelDownload(id: SpeechModelId): Promise<void>;
  speechModelRemove(id: SpeechModelId): Promise<Outcome>;

  /** Loads the local voice, the larger one where the machine is strong and both are here. Fails without a model. */
  kokoroNativePreload(): Promise<Outcome<{ engine: string }>>;
  kokoroNativeSynthesize(request: KokoroSynthesisRequest): Promise<Outcome<{ wavBase64: string; engine: string }>>;
  /** This window has fallen silent: nothing that it still waits for is rendered. */
  kokoroNativeForgetQueue(): Promise<void>;

  /** What is said in a recording with one channel and `sampleRate`. Fails without the recogniser's model. */
  whisperNativeTranscribe(recording: { wavBase64: string }): Promise<Outcome<{ text: string }>>;
}

export interface VoiceEvents {
  onSpeechModelProgress: SpeechModelState;
}

const utteranceSchema = z.object({ samples: z.array(z.number()).max(60 * sampleRate), sampleRate: z.literal(sampleRate) });
const enrolSchema = z.object({ ownerLabel: z.string(), utterances: z.array(utteranceSchema).length(3) });
const matchSchema = z.object({ utterance: utteranceSchema });

export interface VoiceprintProfile {
  ownerLabel: string;
  utteranceCount: number;
}

export interface VoiceChannels {
  /** Keeps what tells the owner's voice from others, sealed like a secret. */
  "bot-voice:voiceprint-enroll"(request: z.infer<typeof enrolSchema>): Promise<Outcome<{ profile: VoiceprintProfile }>>;
  "bot-voice:voiceprint-status"(): Promise<{ profiles: VoiceprintProfile[] }>;
  /** Whether the owner is speaking; fails where nobody is enrolled. */
  "bot-voice:voiceprint-match"(request: z.infer<typeof matchSchema>): Promise<Outcome<{ isOwner: boolean; similarity: number }>>;
  "bot-voice:voiceprint-forget"(): Promise<Outcome>;
}

export const voiceArguments: ArgumentSchemas<VoiceOperations> = {
  speechModelList: z.tuple([]),
  speechModelDownload: z.tuple([speechModelIdSchema]),
  speechModelCancelDownload: z.tuple([speechModelIdSchema]),
  speechModelRemove: z.tuple([speechModelIdSchema]),
  kokoroNativePreload: z.tuple([]),
  kokoroNativeSynthesize: z.tuple([synthesisSchema]),
  kokoroNativeForgetQueue: z.tuple([]),
  whisperNativeTranscribe: z.tuple([z.object({ wavBase64: z.string() })]),
};

export const voiceChannelArguments: ArgumentSchemas<VoiceChannels> = {
  "bot-voice:voiceprint-enroll": z.tuple([enrolSchema]),
  "bot-voice:voiceprint-status": z.tuple([]),
  "bot-voice:voiceprint-match": z.tuple([matchSchema]),
  "bot-voice:voiceprint-forget": z.tuple([]),
};
