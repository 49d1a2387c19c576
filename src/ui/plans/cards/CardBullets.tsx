/** What is most important, two lines each at most. */
export function CardBullets({ texts }: { texts: readonly string[] }) {
  if (texts.length === 0) return null;
  return (
    <ul className="flex list-disc flex-col gap-0.5 pl-4 marker:text-faint">
      {texts.map((text, index) => (
        <li key={index}>
          <span className="line-clamp-2 wrap-anywhere">{text}</span>
        </li>
      ))}
    </ul>
  );
}
