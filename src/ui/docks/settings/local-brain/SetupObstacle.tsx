/*
 * Tells the owner that Ollama is needed and offers to try again or to get it. Trying again is left
 * to the caller, and the download page opens without a handle on this window.
 */
import { ExternalLink } from "lucide-react";
import { Button } from "../../../kit/controls/Button.tsx";

interface SetupObstacleProps {
  /**
   * May be empty; then a general explanation takes its place.
   */
  text: string;
  tryAgain: () => void;
}

/** Models need a server that runs them, and only the owner can install one. */
export function SetupObstacle({ text, tryAgain }: SetupObstacleProps) {
  return (
    <div role="alert" className="flex flex-col gap-3">
      <div>
        <p className="font-semibold">Local models need Ollama</p>
        <p className="text-soft">{text || "It is free, and runs the models. Start it, or install it, then try again."}</p>
      </div>
      <div className="flex flex-wrap justify-end gap-2">
        <Button onClick={tryAgain}>Retry</Button>
        <Button kind="primary" icon={ExternalLink} onClick={() => void window.open("https://ollama.com/download", "_blank", "noopener")}>
          Get Ollama
        </Button>
      </div>
    </div>
  );
}
