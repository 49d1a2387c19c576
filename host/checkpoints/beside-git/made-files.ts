import { existsSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { madeFolders } from "../../coder/repo-files.ts";

/** A build writes there, but without one, so does an owner who exports his pictures. */
const oftenBuilt = new Set(["build", "coverage", "dist", "out", "target", "vendor"]);
const buildFiles = [
  "package.json", "Makefile", "CMakeLists.txt", "Cargo.toml", "pom.xml", "build.gradle", "build.gradle.kts", "go.mod", "composer.json", "Gemfile", "pyproject.toml", "setup.py",
];
/** Only their packages lie there. Beside other projects, it may be a folder of letters to vendors. */
const packedWithVendor = ["Cargo.toml", "composer.json", "Gemfile", "go.mod"];
/** With these, programs mark what they can make anew. */
const marks = ["CACHEDIR.TAG", "pyvenv.cfg"];
const madeFile = /(?:^|\/)(?:\.DS_Store|Thumbs\.db|\.(?:es|style)lintcache)$|\.(?:class|o|py[co]|sw[op]|tsbuildinfo)$/;

/** Whether programs have made a folder, and can do so again: packages, a cache, what a build has written. */
export function isMadeFolder(path: string): boolean {
  const name = basename(path);
  if (madeFolders.has(name) && (!oftenBuilt.has(name) || (name === "vendor" ? packedWithVendor : buildFiles).some((file) => existsSync(join(dirname(path), file))))) return true;
  return marks.some((mark) => existsSync(join(path, mark)));
}

export function isMadeFile(path: string): boolean {
  return madeFile.test(path);
}
