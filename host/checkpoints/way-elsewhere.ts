import { homedir } from "node:os";
import { join, relative, sep } from "node:path";

/** Of a file elsewhere, its place as people write it: "~/Documents/offer.pdf" for "../../Documents/offer.pdf". */
export function wayElsewhere(folder: string): (path: string) => string {
  return (path) => {
    if (!path.startsWith("../")) return path;
    const place = join(folder, path);
    const fromHome = relative(homedir(), place);
    return fromHome.startsWith("..") ? place : `~/${fromHome.replaceAll(sep, "/")}`;
  };
}
