/*
 * Shows a picture of one page in a sheet, with a choice of other pages and a button to take it
 * again. The caller owns which page is shown: a choice goes out through `onChoose` and comes back
 * as `page`. `Picture` asks for the image when it mounts and shows a placeholder, the image or the
 * reason of a failure.
 */
import { RotateCw } from "lucide-react";
import { useEffect, useState } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import type { AtlasModuleCard } from "#workbench/atlas/atlas-modules.ts";
import { takePictureAtHome } from "#workbench/mission/phone/ask-home.ts";
import type { ShownPage } from "#workbench/mission/phone/phone-mission.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Select } from "../kit/fields/Select.tsx";
import { ScrollArea } from "../kit/layout/ScrollArea.tsx";
import { Sheet } from "../kit/overlays/Sheet.tsx";
import { Skeleton } from "../kit/signs/Skeleton.tsx";

interface PagePictureProps {
  /** Null while it is closed. */
  page: ShownPage | null;
  /** What else he can look at. */
  others: readonly AtlasModuleCard[];
  onChoose: (route: string) => void;
  onClose: () => void;
}

/** A page of the owner's app as his customers will see it on a phone like this. */
export function PagePicture({ page, others, onChoose, onClose }: PagePictureProps) {
  // Part of the key of `Picture`: going from "0 /" to "1 /" mounts a fresh one, which forgets the
  // old image or error and asks again. Another route does the same.
  const [turn, setTurn] = useState(0);
  // A map keeps each route once. If `others` has "/" with the title "Home", that title replaces
  // "First page", yet the entry stays at the top.
  const options = new Map([["/", "First page"], ...others.map(({ route: path, title }) => [path, title] as const)]);
  return (
    <Sheet isOpen={page !== null} onClose={onClose} title="Your page">
      <div className="flex items-center gap-2 border-b border-line p-3">
        <div className="flex min-w-0 flex-1 *:flex-1">
          <Select label="Page" options={[...options].map(([value, label]) => ({ value, label, hint: value }))} value={page?.route ?? "/"} onChange={onChoose} />
        </div>
        <IconButton icon={RotateCw} label="Look again" onClick={() => setTurn(turn + 1)} />
      </div>
      <ScrollArea label="Your page" className="h-[80dvh] bg-window">
        {page && <Picture key={`${turn} ${page.route}`} page={page} />}
      </ScrollArea>
    </Sheet>
  );
}

function Picture({ page }: { page: ShownPage }) {
  const [taken, setTaken] = useState<Awaited<ReturnType<typeof takePictureAtHome>> | null>(null);
  const [error, setError] = useState("");
  useEffect(() => {
    // The second argument takes the failure of the request, so a reason is shown in place of the
    // placeholder.
    takePictureAtHome(page).then(setTaken, (problem: unknown) => setError(reasonOf(problem)));
  }, [page]);

  if (error) return <p className="p-4">{error}</p>;
  if (taken) return <img src={taken.dataUrl} width={taken.width} height={taken.height} alt="The page as your customers will see it" className="h-auto w-full" />;
  return (
    <output className="flex flex-col gap-3 p-4 text-soft">
      Your computer opens the page…
      <Skeleton className="h-40 w-full" />
      <Skeleton className="h-6 w-3/4" />
      <Skeleton className="h-6 w-1/2" />
    </output>
  );
}
