/*
 * Predicts which paths outside of the project an unpacking command writes, by reading the names
 * packed in each archive and putting them behind the folder they go to.
 */
import { aimOfUnzip, unpacks } from "#common/guards/programs/brings-files.ts";
import { inPlace, isAway, type PlainCommand } from "#common/guards/programs/commands-in.ts";
import { archive, namesPackedIn } from "./packed-files.ts";

const mostFiles = 300;
const plainWay = /^(?:~\/)?[\w./ -]+$/;

/** Where the files of an archive go outside of the project: "unzip tax.zip -d ~/Documents". */
export async function findUnpackedOutside(command: PlainCommand, cwd: string): Promise<string[]> {
  const { folder, words: [, ...rest] } = command;
  const named = aimOfUnzip(command);
  // A target that is itself away wins over the folder the command runs in; a relative one is
  // joined to that folder unless the folder is away.
  const aim = isAway(named) ? named : isAway(folder) ? folder : inPlace(folder, named);
  if (!unpacks(command) || !(isAway(aim) || aim.startsWith(".."))) return [];
  const archives = rest.filter((word) => archive.test(word) && plainWay.test(word)).map((word) => (isAway(word) ? word.replace(/^~/, "$HOME") : inPlace(word)));
  const names = (await Promise.all(archives.map((path) => namesPackedIn(path, cwd)))).flat();
  return names.slice(0, mostFiles).map((name) => `${aim.replace(/\/$/, "")}/${inPlace(name)}`);
}
