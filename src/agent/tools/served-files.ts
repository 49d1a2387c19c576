import { parseWebAddress } from "#common/net/address.ts";
import { counted } from "#common/text/counted.ts";
import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

const mostNamed = 30;

/** Plain pages bring along all that lies beside them. "" where a program answers, which decides itself what it shows. */
export async function tellServedFiles(address: string): Promise<string> {
  const url = parseWebAddress(address)?.href;
  const served = url && (await getShellBridge()?.coderListServedFiles?.({ url }).catch(() => null));
  if (!served || !served.ok || !served.folder) return "";
  const { folder, files } = served;
  return `all of the folder ${folder}, ${counted(files.length, "file")}: ${someNames(files, mostNamed)}`;
}
