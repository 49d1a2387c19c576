/** Gives the last result again while the arguments are the same: the agent's state is read at every change. */
export function sameInputs<Args extends unknown[], Result>(compute: (...args: Args) => Result): (...args: Args) => Result {
  let last: { args: Args; result: Result } | undefined;
  return (...args) => {
    const isSame = last?.args.length === args.length && args.every((arg, index) => Object.is(arg, last?.args[index]));
    if (!last || !isSame) last = { args, result: compute(...args) };
    return last.result;
  };
}
