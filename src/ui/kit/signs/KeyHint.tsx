/** Keys to press, written with spaces between them: "Ctrl K". */
export function KeyHint({ keys }: { keys: string }) {
  return (
    <kbd className="inline-flex gap-0.5 font-sans pointer-coarse:hidden text-label text-soft">
      {keys.split(" ").map((key) => (
        <span key={key} className="min-w-4 rounded-[4px] border border-line-strong bg-hover px-1 text-center leading-[14px]">
          {key}
        </span>
      ))}
    </kbd>
  );
}
