import { join } from "node:path";
import { appFramePath } from "#common/bots/app-frame.ts";
import { botAssetPath } from "#common/net/bot-files.ts";
import { mediaBridgePath, mediaUploadPath } from "#common/net/media-bridge.ts";
import { outsideFetchPath } from "#common/net/outside-call.ts";
import { stepFramePath } from "#common/operations/step-frame-operations.ts";
import { publicModelRepositories } from "#common/voice/speech-models.ts";
import { sendAppFrame } from "./bots/app-frame.ts";
import { programBridgePath } from "./bridge/programs/program-server.ts";
import { studioBridgePath, studioDoor } from "./bridge/studio-door.ts";
import { openDataFolder } from "./data/data-folder.ts";
import { keepNotice } from "./data/data-notice.ts";
import { isLocked } from "./data/folder-lock.ts";
import { finishFastForward } from "./git/fast-forward.ts";
import { hostFamilies } from "./host-families.ts";
import { startParts } from "./host-parts.ts";
import { MediaBridge } from "./media/media-bridge.ts";
import { removeUnfinishedFiles } from "./projects/unfinished-files.ts";
import { RunningParts } from "./running-parts.ts";
import { handleOutsideFetch } from "./server/outside-fetch.ts";
import type { PageSource } from "./server/page-source.ts";
import type { Launcher } from "./updates/launcher.ts";
import { StudioServer } from "./server/studio-server.ts";

export interface HostOptions {
  /** 0 takes any free port. */
  port: number;
  dataFolder: string;
  chromiumFlags: string[];
  /** Where the models for speech come from; the public repository where none is given. */
  modelRepositories?: string;
  page: PageSource;
  /** Where other devices reach this one; the machine's addresses in its networks where none are given. */
  doorAddresses?: readonly string[] | undefined;
  /** Without it, no newer version can take this one's place. */
  launcher?: Launcher | null;
  /** A browser without access has asked for the studio: this address lets it in. */
  onRefused?: (openingAddress: string) => void;
}

export interface RunningHost {
  /** The address that lets one browser in. */
  readonly openingAddress: string;
  /** What the owner should know about the data folder. */
  readonly notices: readonly string[];
  close(): Promise<void>;
}

/** Rejects with a reason for the owner when the data folder or the port can't be used. */
export async function startHost({ port, dataFolder, chromiumFlags, modelRepositories = publicModelRepositories, page, doorAddresses, launcher = null, onRefused }: HostOptions): Promise<RunningHost> {
  const running = new RunningParts();
  try {
    running.add(page);
    const wasKilled = isLocked(dataFolder);
    const data = running.add(openDataFolder(dataFolder));
    const parts = startParts({
      data, chromiumFlags, modelRepositories, page, doorAddresses, launcher, running: running.add(new RunningParts({ areSeparate: true })),
    });
    // Before anybody reads the projects.
    await parts.wholeChanges.takeBackInterrupted(finishFastForward);
    await parts.worktrees.tidyUp();
    const { botFiles, stepFrames, bridge } = parts;
    const mediaBridge = new MediaBridge(parts.mediaFiles, parts.bridgeTokens);
    const server: StudioServer = running.add(new StudioServer({
      port,
      page,
      sessionsFile: join(data.path, "browser-sessions"),
      onRefused,
      families: [
        ...hostFamilies(parts, () => new URL(server.openingAddress).origin),
        () => ({ windowInvite: async () => server.invite() }),
      ],
      routes: [
        { method: "POST", path: outsideFetchPath, needsPass: true, handle: handleOutsideFetch },
        { method: "GET", path: botAssetPath, handle: botFiles.sendImage },
        { method: "GET", path: appFramePath, handle: sendAppFrame },
        { method: "GET", path: stepFramePath, handle: stepFrames.sendPicture },
        { method: "GET", path: mediaBridgePath, handle: mediaBridge.read },
        { method: "POST", path: mediaUploadPath, handle: mediaBridge.upload },
      ],
      programRoutes: [
        { path: programBridgePath, handle: bridge.server.handle },
        { path: studioBridgePath, handle: studioDoor(bridge) },
      ],
    }));
    await server.listen();
    await parts.door.start();
    launcher?.onNotice((notice) => keepNotice(data.path, notice));
    parts.speechModels.resumeDownloads();
    // The first look takes a while, and the first step of a turn needs it.
    void parts.ownersSecrets.learn();
    if (wasKilled) void removeUnfinishedFiles(data.path, parts.projects.folders());
    return { openingAddress: server.openingAddress, notices: data.notices, close: () => running.close() };
  } catch (error) {
    await running.close();
    throw error;
  }
}
