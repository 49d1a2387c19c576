import { ExternalLink } from "lucide-react";
import { Button } from "../../../kit/controls/Button.tsx";
import { Menu } from "../../../kit/overlays/Menu.tsx";

const pages = [
  ["Google Gemini", "https://aistudio.google.com/apikey"],
  ["Anthropic Claude", "https://console.anthropic.com/settings/keys"],
  ["OpenAI", "https://platform.openai.com/api-keys"],
  ["OpenRouter", "https://openrouter.ai/keys"],
  ["Groq", "https://console.groq.com/keys"],
] as const;

/** Where the providers hand out their keys. They open in the owner's own browser, which knows his accounts. */
export function KeyPages() {
  return (
    <Menu
      trigger={
        <Button kind="quiet" icon={ExternalLink} className="-ml-2 w-fit">
          Get a key
        </Button>
      }
      entries={pages.map(([label, address]) => ({ label, onSelect: () => void window.open(address, "_blank", "noopener") }))}
    />
  );
}
