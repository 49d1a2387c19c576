import { ImageDown } from "lucide-react";
import { MediaCard } from "./MediaCard.tsx";

/** Stands for media that waits for the owner's word. */
export function HeldMedia({ title, host, onLoad }: { title: string; host: string; onLoad: () => void }) {
  return <MediaCard icon={ImageDown} title={title || "Media"} note={`Load from ${host}`} onOpen={onLoad} />;
}
