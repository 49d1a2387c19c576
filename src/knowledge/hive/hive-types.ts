import type { SitePlaybook } from "../playbooks/playbook-types.ts";

/** What showed that a workflow works. */
export interface ExecutionProof {
  /** ISO */
  verifiedAt: string;
  httpStatus?: number;
  domProgressed: boolean;
  /** "url_progressed", "toast_confirmed", "table_extracted", "download_started" or "dom_progressed". */
  confirmationSignal: string;
  /** These two tell what must stay on this computer. They are never sent. */
  observedUrlAfter?: string;
  observedSelectorMatched?: string;
}

/** A pattern of code that a compiler has accepted. */
export interface CodeBlueprint {
  blueprintHash: string;
  /** Words joined by "-". */
  stackCategory: string;
  patternSummary: string;
  dependenciesJson: string[];
  codeTemplate: string;
  compilerVerifiedCount: number;
  failCount: number;
  /** ISO */
  updatedAt: string;
}

/** What one installation tells the others. */
export type HivePublication =
  | { type: "playbook"; payload: SitePlaybook; executionProof: ExecutionProof }
  | { type: "code_blueprint"; payload: CodeBlueprint };

/** Waits to be sent to the exchange. */
export type HiveOutboxItem = HivePublication & {
  id: string;
  /** A newer item replaces the one with the same key. */
  dedupeKey: string;
  attempts: number;
  nextRetryAt: number;
  /** ISO */
  queuedAt: string;
};

/** A short note on one topic of a library, for whoever writes code with it. */
export interface FrameworkDoc {
  docId: string;
  libraryName: string;
  versionTag: string;
  topicSlug: string;
  title: string;
  compactMarkdown: string;
}
