import { isSensitiveConsultFile } from "#common/projects/sensitive-files.ts";

const plainPath = /^(?![\\/ -]|[a-z]:)[\p{L}\p{N}_@()[\] ./\\-]+$/iu;
/** "~/Documents", "/var/log", "../candles" */
const elsewhere = /^(?:~|(?:\.\.\/)*\.\.|)(?=\/|$)((?:\/[\p{L}\p{N}_@()[\] .-]+)*)\/?$/u;

/** There, a folder's name is that of a server, which would be asked. */
const onServers = /^\/(?:afs|net|Network)\//i;

/** A file or folder that isn't shown without a look: a hidden one, or one with keys. */
export function isHiddenPath(path: string): boolean {
  return path.split(/[\\/]/).some((name) => name.startsWith(".") && name !== ".") || isSensitiveConsultFile(path);
}

/** One of the project's files or folders, by its usual name. */
export function isPlainPath(path: string): boolean {
  return plainPath.test(path) && !isHiddenPath(path);
}

/** One that lies outside the project, and isn't hidden there. */
export function isPlainElsewhere(path: string): boolean {
  const found = elsewhere.exec(path);
  return path !== "" && found !== null && !onServers.test(path) && (!found[1] || !isHiddenPath(found[1]));
}
