import type { FaceBundle, FaceCalibration, FaceCategory } from "#common/bots/face-bundle.ts";
import type { CustomFaceEntry } from "../database/face-bundles.ts";
import type { FaceDisplayMode } from "./face-choice.ts";

export interface FaceOptions {
  avatarDisplayMode?: FaceDisplayMode;
  clearCustomAvatar?: boolean;
  clearCustomPrompt?: boolean;
  /** The expressions that belong to the portrait. */
  customFrames?: FaceBundle | undefined;
}

export interface NewFaceOptions {
  /** "find" takes a portrait of the library that fits, before it has one drawn. */
  mode?: "find" | "generate_3d";
  stylePreset?: FaceCategory | undefined;
  /** Draws a new one although there is one for this description. */
  forceRegenerate?: boolean;
  onProgress?: (status: string) => void;
}

export interface InstalledFace {
  ok: boolean;
  /** For the owner. */
  message: string;
  /** The portraits that there are to choose from now. */
  candidates: readonly string[];
}

export interface FaceOperations {
  /** An empty portrait takes the bot's own away; without one it keeps it. The voice that belongs to the face comes along. */
  updateBotFacePreset(botId: string, presetId: string, portrait?: string, characterPrompt?: string, options?: FaceOptions): Promise<void>;
  /** Makes a face of a photo or drawing that the owner has brought. Where no face is found in it, he shows where eyes and mouth are. */
  installOwnPortrait(botId: string, picture: Blob): Promise<InstalledFace & { isFound: boolean }>;
  /** The owner has shown where eyes and mouth are: the expressions are drawn anew. */
  moveFacePoints(botId: string, portrait: string, calibration: FaceCalibration): Promise<void>;
  getSavedFaceBundleForUrl(portrait?: string, botId?: string): Promise<FaceBundle | null>;
  /** Gives a portrait its expressions. Rejects for what is no picture. */
  upgradeSavedPortraitToV4StudioRig(botId: string, portrait: string, onProgress?: (status: string) => void): Promise<FaceBundle>;
  /** Finds eyes and mouth in a portrait. */
  extractAvatarFacialCalibrationWithAI(portrait: string): Promise<FaceCalibration | undefined>;
  findAndInstallFaceForBot(botId: string, prompt?: string, options?: NewFaceOptions): Promise<InstalledFace>;
  /** Answers what was done, for the owner. */
  autoFindAndInstallFacesForAllBots(style?: string, options?: NewFaceOptions): Promise<string>;
  /** Newest first. */
  getCategorizedCustomFaceLibrary(): Promise<Record<FaceCategory, readonly CustomFaceEntry[]>>;
  addCustomFaceToLibrary(face: NewFaceEntry): Promise<CustomFaceEntry | null>;
  /** Takes an entry's id or its portrait. It doesn't come back by itself. */
  deleteCustomFaceFromLibrary(face: string): Promise<void>;
}

export type NewFaceEntry = Pick<CustomFaceEntry, "url"> & Partial<Omit<CustomFaceEntry, "id" | "category">> & { category?: string | undefined };
