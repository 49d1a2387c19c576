/** What the page reading remembered of a numbered element. */
export interface ElementFingerprint {
  tagName: string;
  label: string;
  href: string;
  /** Where the page was then. */
  snapshotUrl: string;
  /** The words by which the reading told it from others of its name. */
  place?: string;
  /** A link of the site's own frame, such as its menu: nobody else has written it. */
  isInFrame?: boolean;
}

/** What the page says of the element now. */
export interface LiveElementProbe {
  isConnected: boolean;
  tagName: string;
  label: string;
  href: string;
  liveUrl: string;
}

export type FingerprintCheckResult = { matched: true } | { matched: false; reason: string };

/** Whether a number still means the element that the model read, after a page may have drawn itself anew. */
export function revalidateElementFingerprint({
  targetId,
  snapshotFingerprint: snapshot,
  liveElement: live,
  explicitExpectedLabel = "",
  explicitExpectedHref = "",
}: {
  targetId: string;
  snapshotFingerprint?: ElementFingerprint | undefined;
  liveElement?: LiveElementProbe | undefined;
  explicitExpectedLabel?: string;
  explicitExpectedHref?: string;
}): FingerprintCheckResult {
  const shifted = (reason: string): FingerprintCheckResult => ({ matched: false, reason: `Element #${targetId} ${reason}` });
  if (!live?.isConnected) return shifted("is no longer connected to the live DOM (route or component re-rendered).");

  const liveTag = tagForm(live.tagName);
  const liveLink = linkForm(live.href, live.liveUrl);
  const expectedLink = linkForm(explicitExpectedHref, live.liveUrl);
  if (expectedLink && expectedLink !== liveLink) {
    return shifted(`href shifted (expected "${expectedLink}", found "${liveLink || "none"}").`);
  }
  if (!isSameLabel(explicitExpectedLabel, live.label)) {
    return shifted(`label shifted (expected "${labelForm(explicitExpectedLabel)}", found "${labelForm(live.label)}").`);
  }
  if (!snapshot) return { matched: true };

  const [pageThen, pageNow] = [linkForm(snapshot.snapshotUrl), linkForm(live.liveUrl)];
  if (pageThen && pageNow && pageThen !== pageNow) {
    const reason = `Page URL asynchronously navigated from "${pageThen}" to "${pageNow}" after snapshot #${targetId} was indexed.`;
    return { matched: false, reason };
  }
  const snapshotTag = tagForm(snapshot.tagName);
  if (snapshotTag && liveTag && snapshotTag !== liveTag) {
    return shifted(`tagName shifted (expected <${snapshotTag}> "${snapshot.label}", found <${liveTag}> "${live.label}").`);
  }
  const snapshotLink = linkForm(snapshot.href, snapshot.snapshotUrl || live.liveUrl);
  if (snapshotLink && snapshotLink !== liveLink) {
    return shifted(`link path shifted (expected "${snapshotLink}" ["${snapshot.label}"], found "${liveLink || "none"}" ["${live.label}"]).`);
  }
  if (!isSameLabel(snapshot.label, live.label)) {
    return shifted(`label shifted (expected "${snapshot.label}", found "${live.label}").`);
  }
  return { matched: true };
}

/** "Resend in 29 s": by the time it is pressed, it says another number. Other numbers may be another thing's. */
const countdown = /\bin \d+ ?s(?:ec(?:ond)?s?)?\b|\(\d+ ?s(?:ec(?:ond)?s?)?\)/g;

/** A button that gained a counter is still the same. */
function isSameLabel(one: string, other: string): boolean {
  const [first = "", second = ""] = [one, other].map((label) => labelForm(labelForm(label).replace(countdown, "")));
  return !first || !second || first.includes(second) || second.includes(first);
}

/** Models write "Don't save" for "Don’t save", and leave out the end of a long name. */
function labelForm(label: string): string {
  const plain = label.normalize("NFKC").replace(/[‘’ʼ`´]/g, "'").replace(/[“”„«»]/g, '"').replace(/[‐-―]/g, "-");
  return plain.replace(/\s+/g, " ").trim().replace(/(?<=.)\.{3}$/, "").toLowerCase();
}

function tagForm(tagName: string): string {
  return tagName.trim().toLowerCase();
}

function linkForm(href: string, base?: string): string {
  if (!href.trim()) return "";
  return (URL.parse(href, base || undefined)?.href ?? href.trim()).replace(/\/$/, "");
}
