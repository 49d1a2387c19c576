import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

/** At another computer's door. */
export const updatePath = "/api/fleet/update";

const orderSchema = z.object({ endpoint: z.string(), deviceName: z.string() });
const releaseSchema = z.object({ tag: z.string().regex(/^\w[\w.-]*$/, "A tag is a word such as v1.2.0."), notes: z.string().max(20_000) });

/** What has been published, and what runs here. */
export interface CentralUpdateStatus {
  currentVersion: string;
  currentBuildIso: string;
  githubConnected: boolean;
  githubLatestVersion: string;
  githubReleaseName: string;
  githubPublishedAt: string;
  githubExeDownloadUrl: string;
  githubNotes: string;
  githubUpdateAvailable: boolean;
  localFleetUpdateUrl: string;
  checkedAt: number;
  /** Why this installation can't take the newer version by itself; "" where it can. */
  problem: string;
}

/** `message` is for the owner. */
export const updateAnswerSchema = z.object({ ok: z.boolean(), message: z.string().max(1000) });
export type UpdateAnswer = z.infer<typeof updateAnswerSchema>;

export interface UpdateOperations {
  fleetCheckUpdates(): Promise<Outcome<CentralUpdateStatus>>;
  /** Answers once the new version is ready: the studio restarts as soon as no chat is at work. */
  fleetSelfUpdate(): Promise<UpdateAnswer>;
  /**
   * To another computer that has let this one in, which takes the new version from where it has come from itself. Null where nobody answers.
   */
  fleetPushUpdateDevice(device: z.infer<typeof orderSchema>): Promise<UpdateAnswer | null>;
  /** For the maker alone: packs and signs what his folder holds, and puts it onto GitHub. */
  fleetPublishGithubRelease(release: z.infer<typeof releaseSchema>): Promise<UpdateAnswer>;
}

export interface UpdateEvents {
  /** The host ends, and comes back as another version. */
  onStudioRestart: null;
}

export const updateArguments: ArgumentSchemas<UpdateOperations> = {
  fleetCheckUpdates: z.tuple([]),
  fleetSelfUpdate: z.tuple([]),
  fleetPushUpdateDevice: z.tuple([orderSchema]),
  fleetPublishGithubRelease: z.tuple([releaseSchema]),
};
