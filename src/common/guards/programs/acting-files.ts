/** Files that run by themselves, or that change what the project's own commands do. */
const actingFile = /(?:^|[/\\])(?:\.[^/\\]*|package(?:-lock)?\.json|[^/\\]*\.config\.\w+|(?:docker|make|rake|just|proc)file|setup\.py|conftest\.py|pyproject\.toml|build\.rs|[^/\\]*\.(?:sh|bash|bat|cmd|ps1|service|plist))(?:$|[/\\])/i;
/** They only name files or say how text is laid out. */
const quietFile = /(?:^|[/\\])\.(?:\w+ignore|gitkeep|editorconfig|nvmrc|node-version|nojekyll|env\.example)$/i;

export function isActingFile(path: string): boolean {
  return actingFile.test(path.trim()) && !quietFile.test(path.trim());
}
