/*
 * Joins the operation types of the separate areas into three contracts for the whole shell:
 * operations called as members of the bridge, operations called by channel name, and events that a
 * listener gets. It holds types alone, so nothing of it is left at run time, and an import adds
 * nothing until its type also stands in one of the three lists. An area may be split between them:
 * `SectionOperations` goes to the members and `SectionChannels` to the channels, though one
 * record, `sectionArguments`, holds the argument schemas of both. Names must differ between areas:
 * `extends` refuses members whose types conflict, while the `&` of the channels merges them
 * without an error at that place.
 */
import type { AtlasEvents, AtlasOperations } from "./atlas-operations.ts";
import type { BotOperations } from "./bot-operations.ts";
import type { BridgeEvents, BridgeOperations } from "./bridge-operations.ts";
import type { ChatArchiveOperations } from "./chat-archive-operations.ts";
import type { CheckpointOperations } from "./checkpoint-operations.ts";
import type { CodeEditOperations } from "./code-edit-operations.ts";
import type { CoderOperations } from "./coder-operations.ts";
import type { BackupOperations, ConnectorOperations } from "./connector-operations.ts";
import type { ContextFileOperations } from "./context-file-operations.ts";
import type { DataNoticeOperations } from "./data-notice-operations.ts";
import type { DesktopAppOperations } from "./desktop-app-operations.ts";
import type { DirectorOperations } from "./director-operations.ts";
import type { DockedViewEvent, DockedViewOperations } from "./docked-view-operations.ts";
import type { FleetEvents, FleetOperations } from "./fleet-operations.ts";
import type { GameOperations } from "./game-operations.ts";
import type { GitOperations } from "./git-operations.ts";
import type { IdeaOperations } from "./idea-operations.ts";
import type { LivePageChannels, LivePageOperations } from "./live-page-operations.ts";
import type { LocalModelEvents, LocalModelOperations } from "./local-model-operations.ts";
import type { MediaOperations } from "./media-operations.ts";
import type { MissionOperations } from "./mission-operations.ts";
import type { NetworkOperations } from "./network-operations.ts";
import type { OtherBrowserEvents, OtherBrowserOperations } from "./other-browser-operations.ts";
import type { OwnersStoreOperations } from "./owners-store-operations.ts";
import type { PageDriverOperations } from "./page-driver-operations.ts";
import type { PageFetchOperations } from "./page-fetch-operations.ts";
import type { PageStoreOperations } from "./page-store-operations.ts";
import type { PlanOperations } from "./plan-operations.ts";
import type { ProjectAssetOperations } from "./project-asset-operations.ts";
import type { ProjectFileOperations } from "./project-file-operations.ts";
import type { RealChromeOperations } from "./real-chrome-operations.ts";
import type { RecallChannels } from "./recall-operations.ts";
import type { RecipeOperations } from "./recipe-operations.ts";
import type { RecoveryOperations } from "./recovery-operations.ts";
import type { SavedTextOperations } from "./saved-text-operations.ts";
import type { SectionChannels, SectionOperations } from "./section-operations.ts";
import type { SharedMemoryOperations } from "./shared-memory-operations.ts";
import type { SkillOperations } from "./skill-operations.ts";
import type { SmartDeviceOperations } from "./smart-device-operations.ts";
import type { StepFrameOperations } from "./step-frame-operations.ts";
import type { StudioChannels, StudioOperations } from "./studio-operations.ts";
import type { SystemGuardEvents, SystemGuardOperations } from "./system-guard-operations.ts";
import type { TesterOperations } from "./tester-operations.ts";
import type { UpdateEvents, UpdateOperations } from "./update-operations.ts";
import type { VaultOperations } from "./vault-operations.ts";
import type { VisionOperations } from "./vision-operations.ts";
import type { VoiceChannels, VoiceEvents, VoiceOperations } from "./voice-operations.ts";
import type { WebsiteChatEvents, WebsiteChatOperations } from "./website-chat-operations.ts";
import type { XRayOperations } from "./xray-operations.ts";

/** Everything the shell can do, called as members of the bridge. */
export interface ShellOperations
  extends ChatArchiveOperations, VaultOperations, ProjectFileOperations, DockedViewOperations, PageDriverOperations,
    LocalModelOperations, CoderOperations, CheckpointOperations, BotOperations, VisionOperations, XRayOperations, SharedMemoryOperations,
    RealChromeOperations, PageFetchOperations, MediaOperations, NetworkOperations, SavedTextOperations, StepFrameOperations,
    PageStoreOperations, OwnersStoreOperations, DataNoticeOperations, PlanOperations, ContextFileOperations,
    OtherBrowserOperations, BridgeOperations, GitOperations, CodeEditOperations, ProjectAssetOperations, DirectorOperations, StudioOperations,
    VoiceOperations, AtlasOperations, SectionOperations, LivePageOperations, IdeaOperations, SystemGuardOperations, MissionOperations, TesterOperations, GameOperations,
    FleetOperations, ConnectorOperations, BackupOperations, SmartDeviceOperations, DesktopAppOperations, RecoveryOperations, SkillOperations, RecipeOperations,
    WebsiteChatOperations, UpdateOperations {}

/** Operations called by channel name, through `invoke(channel, record)`. */
export type ShellChannels = RecallChannels & StudioChannels & VoiceChannels & SectionChannels & LivePageChannels;

/** What the shell tells by itself: member of the bridge that takes a listener → what the listener gets. */
export interface ShellEvents extends LocalModelEvents, OtherBrowserEvents, BridgeEvents, VoiceEvents, AtlasEvents, SystemGuardEvents, FleetEvents,
  WebsiteChatEvents, UpdateEvents {
  /**
   * Stands here as a member of its own because `DockedViewEvent` is what the listener gets, not a
   * map from event names to such values like the types in the `extends` list. Put into that list,
   * its own fields would be taken for names of events. The key is the name of the bridge's member
   * and the type is what arrives there: in the same way `onSystemGuardDetail` hands over a
   * `SystemGuardDetail`, and `onStudioRestart` hands over null, as the event alone says enough. An
   * inherited map that declares this key with a type that doesn't fit makes the interface fail to
   * compile.
   */
  onDockedViewEvent: DockedViewEvent;
}
