import { ExternalLink } from "lucide-react";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Menu } from "../../../kit/overlays/Menu.tsx";

/** Where the providers hand out their keys. They open in the owner's own browser, which knows his accounts. */
export function KeyPages() {
  return (
    <Menu
      trigger={
        <Button kind="quiet" icon={ExternalLink} className="-ml-2 w-fit">
          Get a key
        </Button>
      }
      entries={Object.values(ProviderCatalog).flatMap(({ name, keyPage }) =>
        keyPage ? [{ label: name, onSelect: () => void window.open(keyPage, "_blank", "noopener") }] : [])}
    />
  );
}
