const shortest = 5;

/** Whether somebody has typed a name with one letter too few, too many, wrong, or two the wrong way round. "Shop 2" is no slip of "Shop 3". */
export function isSlipOf(name: string, typed: string): boolean {
  if (Math.min(name.length, typed.length) < shortest || name === typed) return false;
  let start = 0;
  while (start < typed.length && name[start] === typed[start]) start += 1;
  let end = 0;
  while (end < Math.min(name.length, typed.length) - start && name.at(-1 - end) === typed.at(-1 - end)) end += 1;
  const [meant, slip] = [name.slice(start, name.length - end), typed.slice(start, typed.length - end)];
  const isSwapped = slip.length === 2 && meant === `${slip[1]}${slip[0]}`;
  return (isSwapped || Math.max(meant.length, slip.length) === 1) && !/\d/.test(meant + slip);
}
