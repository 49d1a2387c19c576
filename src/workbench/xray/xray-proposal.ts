import type { XRayMode } from "#common/operations/xray-operations.ts";

export type XRayDestination = "merge_active_project" | "scaffold_new_project" | "explain_only";

/** Something an inspected app can do, that the owner may want built. */
export interface XRayFeature {
  id: string;
  label: string;
  category: string;
  description: string;
  selectedByDefault: boolean;
}

/** What was found in somebody's app. All of it but the kind and the session is the app's own word. */
interface XRayFindings {
  sessionId: string;
  targetKind: string;
  targetLabel: string;
  targetUrlOrPath: string;
  detectedFrameworkOrStack: string;
  findingsSummary: string;
  features: XRayFeature[];
}

/** What the last inspection of a chat has found. */
export interface XRayTargetSnapshot extends XRayFindings {
  capturedAt: number;
}

/** What could be built after an inspection. A card in the chat asks the owner for it. */
export interface XRayProposal extends XRayFindings {
  proposalId: string;
  gapAnalysisSummary?: string;
  recommendedDestination: Exclude<XRayDestination, "explain_only">;
  activeProjectId?: string;
  activeProjectName?: string;
  activeProjectPath?: string;
  suggestedNewProjectName: string;
  suggestedNewProjectPath: string;
  defaultXRayMode: XRayMode;

  /** These are missing until the owner has approved. */
  approvedAt?: number;
  approvedDestinationMode?: XRayDestination;
  approvedDestinationPath?: string;
  approvedXRayMode?: XRayMode;
  approvedFeatureIds?: string[];
}

/** What the owner chose on the card. */
export interface XRayScopeApproval {
  /** The message that holds the proposal. */
  messageId: string;
  sessionId: string;
  proposalId: string;
  targetLabel: string;
  targetUrlOrPath: string;
  destinationMode: XRayDestination;
  /** "" where nothing is built, as is the name. */
  destinationPath: string;
  projectId?: string;
  projectName: string;
  xrayMode: XRayMode;
  selectedFeatureIds: string[];
  selectedFeatures: XRayFeature[];
}
