import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { getReconCaptures, type ReconCapture } from "./recon-digest.ts";
import type { XRayProposal, XRayScopeApproval } from "./xray-proposal.ts";

/** The guards send the model there instead of to the original. */
export const specificationFile = "CLEAN_ROOM_SPEC.md";
const missingFile = "File not found:";
const partStart = /^(?=# Specification: )/m;

/** Puts into the project what is known of the inspected app. Tells whether it stands there. */
export async function writeScopeSpecification(projectPath: string, proposal: XRayProposal, approval: XRayScopeApproval): Promise<boolean> {
  const shell = getShellBridge();
  if (!shell?.projectsWriteFile || !projectPath) return false;
  try {
    const known = await shell.projectReadFile?.(projectPath, specificationFile);
    const content = withPart(known?.startsWith(missingFile) ? "" : (known ?? ""), describeScope(proposal, approval));
    const written = await shell.projectsWriteFile({ projectPath, relativePath: specificationFile, content });
    return written.ok;
  } catch {
    return false;
  }
}

/** Other apps that the project takes after keep theirs. */
function withPart(text: string, part: string): string {
  const [title = ""] = part.split("\n");
  const others = text.split(partStart).filter((other) => other.trim() && other.split("\n")[0] !== title);
  return [...others.map((other) => other.trimEnd()), part].join("\n\n");
}

function describeScope({ sessionId, targetLabel, findingsSummary }: XRayProposal, { xrayMode, selectedFeatures }: XRayScopeApproval): string {
  const views = getReconCaptures(sessionId).filter(({ url }) => URL.parse(url)?.host === targetLabel);
  return [
    `# Specification: ${targetLabel}`,
    `## To be built\n${selectedFeatures.map(({ label, description }) => `- ${label}: ${description}`).join("\n")}`,
    ...(views.length > 0 ? views.map((view) => describeView(view, xrayMode === "ui_clone_extend")) : [`## Found\n${findingsSummary}`]),
  ].join("\n\n").concat("\n");
}

function describeView({ slug, specification, look }: ReconCapture, withLook: boolean): string {
  // Its own title gives way to the view's, and its parts stand under that.
  const [, ...lines] = specification.split("\n");
  const inner = lines.join("\n").replace(/^(?=##)/gm, "#").trim();
  const looks = withLook && look.length > 0 ? `\n\n### Look\n${look.map((line) => `- ${line}`).join("\n")}` : "";
  return `## View: ${slug}\n${inner}${looks}`;
}
