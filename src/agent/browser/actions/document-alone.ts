import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

const document = /\.(?:csv|html?|ics|md|rtf|txt|vcf)$/i;

/** A letter or a list is no software: without a project, it is saved for the owner alone, and founds no company. */
export function isDocumentAlone(action: AgentAction, hasProject: boolean): boolean {
  return action.tool === "write_code_file" && !hasProject && typeof action["content"] === "string" && document.test(actionText(action, "filePath").trim());
}
