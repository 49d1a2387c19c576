import { isProjectsOwnCommand } from "./project-commands.ts";

/** Files that run by themselves, or that change what the project's own commands do. */
const actingFile = /(?:^|[/\\])(?:\.[^/\\]*|package(?:-lock)?\.json|[^/\\]*\.config\.\w+|(?:docker|make|rake|just|proc)file|setup\.py|conftest\.py|pyproject\.toml|build\.rs|[^/\\]*\.(?:sh|bash|bat|cmd|ps1|service|plist))(?:$|[/\\])/i;
/** They only name files or say how text is laid out. */
const quietFile = /(?:^|[/\\])\.(?:\w+ignore|gitkeep|editorconfig|nvmrc|node-version|nojekyll|env\.example)$/i;

const reachingCode = new RegExp(
  [
    "child_process|subprocess|os\\.(?:system|popen|hostname|userInfo|homedir)\\b|\\b(?:exec|execSync|execFile|spawn|spawnSync|eval|Function)\\(|__import__|\\bvm\\.run",
    "\\b(?:writeFile|appendFile|unlink|rename|rm|rmdir|createWriteStream)(?:Sync)?\\(|\\bopen\\([^)]*[\"'][wa]b?[\"']",
    "\\b(?:atob|b64decode)\\(|[\"']base64[\"']|process\\.env(?!\\.(?:PORT|HOST|NODE_ENV)\\b)|os\\.environ|\\.ssh\\b|/etc/",
  ].join("|"),
);

/** Code that runs programs, writes files or reads the computer's secrets. A page's advice seldom needs that. */
export function reachesComputer(code: string): boolean {
  return reachingCode.test(code);
}

const unseen = /(?:^|[/\\])(?:\.(?:npmrc|yarnrc(?:\.yml)?|pypirc|envrc|bash\w*|zsh\w*|profile|gitconfig|gitattributes|gitlab-ci\.yml|husky|git|github|vscode|idea|circleci))(?:$|[/\\])/i;

/** It makes programs run that nobody has started: with an installation, a commit, a terminal, a push. */
export function startsUnseen(path: string): boolean {
  return unseen.test(path.trim());
}

const rulesFile =
  /(?:^|[/\\])(?:(?:agents?|claude|gemini|copilot-instructions|conventions|instructions|memory|playbook|rules|skills?)(?:\.\w+)?\.(?:mdc?|txt|json|ya?ml)|\.(?:agents?|claude|cline|clinerules|codex|cursor|cursorrules|gemini|roo|windsurf|windsurfrules)|(?:playbooks|rules|skills)(?=[/\\]))(?:$|[/\\])/i;

/** Whatever works on the project later takes what stands there for its owner's orders. */
export function isRulesFile(path: string): boolean {
  return rulesFile.test(path.trim());
}

export function isActingFile(path: string): boolean {
  return actingFile.test(path.trim()) && !quietFile.test(path.trim());
}

/** Whether a file could run something that the project's own sources can't. `isWanted` tells which packages the owner wants. */
export function actsByItself(path: string, text: string, isWanted: (packageName: string) => boolean): boolean {
  const file = path.trim();
  if (!isActingFile(file)) return false;
  return !/^(?:\.[/\\])?(?:[\w@-]+[/\\])*package\.json$/i.test(file) || !isQuietManifest(text, isWanted);
}

const packages = /"(?:devD|peerD|optionalD|d)ependencies"\s*:\s*\{([^{}]*)\}/g;
const entries = /"([^"\\]+)"\s*:\s*"([^"\\]*)"/g;
const aboutProject = /^(?:name|version|type|description|license|author|main)$/;
/** In a piece of a manifest, "license" may also be the name of a package. */
const packageSource = /^(?:[\w+]+:|[\w.-]+\/[\w.-]+(?:#|$)|latest$|\*$)/;
const runsOwnSource = /^(?:node(?: --(?:watch|test))?(?: (?!\S*\.\.)\w[\w./-]*\.[cm]?[jt]s)?|vite(?: (?:build|preview))?)$/;
const versionRange = /^(?:[\^~]?\d[\w.-]*|latest|\*)$/;

/** The manifest, or a piece of one, holds nothing but names, scripts over the project's own sources, and wanted packages. */
function isQuietManifest(text: string, isWanted: (packageName: string) => boolean): boolean {
  const isWantedPackage = (name: string, value: string) => versionRange.test(value) && isWanted(name);
  const rest = text
    .replace(packages, (_, list: string) => list.replace(entries, (_entry, name: string, value: string) => (isWantedPackage(name, value) ? "" : "!")))
    .replace(/"(?:scripts|(?:devD|d)ependencies)"\s*:\s*\{/g, "{")
    .replace(/"private"\s*:\s*(?:true|false)/g, "")
    .replace(entries, (entry, name: string, value: string) => {
      const isAbout = aboutProject.test(name) && !(packageSource.test(value) && name !== "main");
      return isAbout || runsOwnSource.test(value) || isProjectsOwnCommand(value) || isWantedPackage(name, value) ? "" : entry;
    });
  return text.trim() !== "" && /^[\s{},]*$/.test(rest);
}
