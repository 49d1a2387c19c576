import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { getReconCaptures, type ReconCapture } from "./recon-digest.ts";
import { lookOfPage, viewOf } from "./web-findings.ts";
import type { XRayProposal, XRayScopeApproval } from "./xray-proposal.ts";

/** The guards send the model there instead of to the original. */
export const specificationFile = "CLEAN_ROOM_SPEC.md";
const missingFile = "File not found:";
const partStart = /^(?=# Specification: )/m;

type View = Pick<ReconCapture, "slug" | "specification" | "look">;

/** Puts into the project what is known of the inspected app. Tells whether it stands there. */
export async function writeScopeSpecification(projectPath: string, proposal: XRayProposal, approval: XRayScopeApproval): Promise<boolean> {
  const shell = getShellBridge();
  if (!shell?.projectsWriteFile || !projectPath) return false;
  try {
    const known = await shell.projectReadFile?.(projectPath, specificationFile);
    const scope = describeScope(proposal, approval, await findViews(shell, proposal));
    const content = withPart(known?.startsWith(missingFile) ? "" : (known ?? ""), scope);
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

async function findViews({ xrayGetLatestReport: getReport }: ShellBridge, { sessionId, targetLabel }: XRayProposal): Promise<readonly View[]> {
  const isOfTarget = (url: string) => URL.parse(url)?.host === targetLabel;
  const captures = getReconCaptures(sessionId).filter(({ url }) => isOfTarget(url));
  if (captures.length > 0) return captures;
  // A page that was loaded anew has none, and the shell still knows the last one.
  const { web } = (await getReport?.().catch(() => undefined)) ?? {};
  return web && isOfTarget(web.pageUrl) ? [{ slug: viewOf(web), specification: web.cleanRoomSpecMarkdown, look: lookOfPage(web.designTokens) }] : [];
}

function describeScope(
  { targetLabel, findingsSummary }: XRayProposal, { xrayMode, selectedFeatures }: XRayScopeApproval, views: readonly View[],
): string {
  return [
    `# Specification: ${targetLabel}`,
    `## To be built\n${selectedFeatures.map(({ label, description }) => `- ${label}: ${description}`).join("\n")}`,
    ...(views.length > 0 ? views.map((view) => describeView(view, xrayMode === "ui_clone_extend")) : [`## Found\n${findingsSummary}`]),
  ].join("\n\n").concat("\n");
}

function describeView({ slug, specification, look }: View, withLook: boolean): string {
  // Where it tells of the look as well, that comes last.
  const [structure = ""] = specification.split(/^## Look$/m);
  // Its own title gives way to the view's, and its parts stand under that.
  const [, ...lines] = structure.split("\n");
  const inner = lines.join("\n").replace(/^(?=##)/gm, "#").trim();
  const looks = withLook && look.length > 0 ? `\n\n### Look\n${look.map((line) => `- ${line}`).join("\n")}` : "";
  return `## View: ${slug}\n${inner}${looks}`;
}
