import { basename, dirname, isAbsolute } from "node:path";
import type { ContextFile, ContextFileOperations } from "#common/operations/context-file-operations.ts";
import { holdsOnlySecrets } from "#common/projects/env-files.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { normalizeRepoPath } from "#common/projects/repo-path.ts";
import { isSensitiveConsultFile } from "#common/projects/sensitive-files.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { runGit } from "../coder/run-git.ts";
import { workingFolder } from "../coder/working-folder.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { realNameIn } from "./path-in-folder.ts";
import { readProjectText } from "./project-files.ts";
import { ProjectRegistry } from "./project-registry.ts";

const mostNamedFiles = 8;
const mostListedFiles = 600;
/** Only from the start of a word on: from each letter of a long one, it would take minutes. */
const fileName = /(?<![\p{L}\p{M}\w@$()[\].\\/-])[\p{L}\p{M}\w@$()[\].\\/-]*[\p{L}\p{M}\w]\.[a-z][a-z\d]{0,7}\b/giu;
/** The repository's own settings may name a program that checks signatures. */
const latestCommits = ["log", "-n", "8", "--oneline", "--stat", "--no-show-signature"];

/** Files for a reviewer outside, only from the folders of the owner's projects. */
export function contextFileFamily({ path: dataFolder, database }: Pick<DataFolder, "path" | "database">): () => ContextFileOperations {
  const registry = new ProjectRegistry(database, dataFolder);

  const operations: ContextFileOperations = {
    async webAiReadContextFiles({ paths, projectPath, maxCharsPerFile, includeWorkspaceDigest, planMarkdownHint = "" }) {
      const read = (path: string) => readFileAt(path, projectPath, maxCharsPerFile);
      const found = [...new Set(paths)].map((path) => ({ path, file: read(path) }));
      const wantsMore = planMarkdownHint !== "" || includeWorkspaceDigest;
      const isMissing = found.some(({ path, file }) => !file && !isAbsolute(path));
      const project = wantsMore || isMissing ? await listShown(projectPath).catch((error: unknown) => {
        if (wantsMore) throw error;
      }) : undefined;
      if (!project) return { files: found.flatMap(({ file }) => file ?? []) };

      const { folder, all } = project;
      const asked = found.map(({ path, file }) => file ?? readMeant(path, all, read));
      const named = filesNamedIn(planMarkdownHint, all).filter((path) => !paths.includes(path)).slice(0, mostNamedFiles).map(read);
      const digest = includeWorkspaceDigest ? await digestOf(folder, all, maxCharsPerFile) : [];
      return { files: [...asked, ...named, ...digest].filter((file) => file !== null) };
    },
  };
  return () => operations;

  async function listShown(projectPath: string | undefined): Promise<{ folder: string; all: string[] }> {
    const folder = workingFolder(registry, projectPath);
    return { folder, all: (await listRepoFiles(folder)).filter((path) => !isSensitiveConsultFile(path)) };
  }

  /** Null for what isn't there, can't be read or may not be seen: the reviewer does without it. */
  function readFileAt(path: string, projectPath: string | undefined, longest: number): ContextFile | null {
    try {
      const [folder, name] = isAbsolute(path) ? [registry.folderWithin(dirname(path)), basename(path)] : [workingFolder(registry, projectPath), path];
      const realPath = realNameIn(folder, name);
      const names = [path, realPath];
      if (names.some(isSensitiveConsultFile)) return null;
      const text = readProjectText(folder, name);
      if (!text?.trim() || text.includes("\0") || names.some((some) => holdsOnlySecrets(some, text))) return null;
      return { path, content: middleCut(hideSecrets(realPath, text), { head: longest * 0.75, tail: longest * 0.25 }) };
    } catch {
      return null;
    }
  }
}

/** "schema.prisma" and "src\\cart.ts:12" as models name them. The answer keeps the name that was asked for. */
function readMeant(path: string, files: readonly string[], read: (path: string) => ContextFile | null): ContextFile | null {
  const [meant] = /\s/.test(path) ? [] : filesNamedIn(path, files);
  const file = meant === undefined ? null : read(meant);
  return file && { ...file, path };
}

/** A name without its folder means the file only where no other has the same name. */
function filesNamedIn(text: string, files: readonly string[]): string[] {
  const names = new Set((text.match(fileName) ?? []).map(normalizeRepoPath));
  return [...names].flatMap((name) => {
    const found = files.filter((path) => path === name || path.endsWith(`/${name}`));
    return found.includes(name) ? [name] : found.length === 1 ? found : [];
  });
}

async function digestOf(folder: string, files: readonly string[], longest: number): Promise<ContextFile[]> {
  const commits = await runGit(folder, latestCommits).catch(() => "");
  const more = files.length > mostListedFiles ? [`… and ${files.length - mostListedFiles} more`] : [];
  return [
    { path: "__WORKSPACE_FILE_LIST__.txt", content: [...files.slice(0, mostListedFiles), ...more].join("\n") },
    { path: "__RECENT_GIT_LOG_STAT__.txt", content: commits.slice(0, longest) },
  ].filter(({ content }) => content.trim());
}
