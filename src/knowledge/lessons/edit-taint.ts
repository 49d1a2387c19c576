/** Makers who forbid that others learn from what their models write. The open models of some have names of their own. */
const proprietary = /(?:^|[^a-z\d])(?:gemini|claude|chatgpt|gpt(?!-?(?:oss|neo|j)\b|-?2\b)|o[1-9](?:-|$)|codex|grok|sonar|command-r?|mistral-(?:large|medium))/i;

/** A file that such a model has edited. */
interface FrontierEditTaint {
  normalizedPath: string;
  modelId: string;
  taintedAtMs: number;
  reason: "FRONTIER_DISK_EDIT_TAINT";
}

export function isProprietaryFrontierModel(modelId: string | undefined): boolean {
  return proprietary.test(modelId ?? "");
}

/** Tells which files may not end in training data, and for how long. */
export class FrontierEditTaintMap {
  readonly ttlMs: number;
  readonly #taints = new Map<string, FrontierEditTaint>();

  constructor(ttlMs = 86_400_000) {
    this.ttlMs = ttlMs;
  }

  normalize(path: string): string {
    return path.replaceAll("\\", "/").replace(/^\.\//, "").trim().toLowerCase();
  }

  /** True when the edit taints the file. */
  recordFileEdit(path: string, modelId: string, now = Date.now()): boolean {
    const normalizedPath = this.normalize(path);
    if (!normalizedPath || !isProprietaryFrontierModel(modelId)) return false;
    this.#taints.set(normalizedPath, { normalizedPath, modelId, taintedAtMs: now, reason: "FRONTIER_DISK_EDIT_TAINT" });
    return true;
  }

  getTaint(path: string, now = Date.now()): FrontierEditTaint | null {
    const taint = this.#taints.get(this.normalize(path));
    if (taint && now - taint.taintedAtMs <= this.ttlMs) return taint;
    this.clearFileTaint(path);
    return null;
  }

  findTaintedFiles(paths: readonly string[], now = Date.now()): FrontierEditTaint[] {
    return paths.flatMap((path) => this.getTaint(path, now) ?? []);
  }

  clearFileTaint(path: string): void {
    this.#taints.delete(this.normalize(path));
  }

  clearAll(): void {
    this.#taints.clear();
  }
}

/** Of this window. */
export const frontierEditTaints = new FrontierEditTaintMap();
