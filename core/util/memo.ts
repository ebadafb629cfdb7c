/**
 * Texts of schemas, settings and searches are few and asked for thousands of times: works each one out
 * once, for each set of further arguments. Every caller gets the same answer, so it must not be changed.
 */
export function memoByText<T, Rest extends (string | number | boolean | undefined)[] = []>(
  work: (text: string, ...rest: Rest) => T,
  limit = 2000,
): (text: string, ...rest: Rest) => T {
  const known = new Map<string, T>();
  return (text, ...rest) => {
    const key = rest.length ? `${rest.join('\n')}\n${text}` : text;
    let answer = known.get(key);
    if (answer === undefined) {
      if (known.size >= limit) known.clear();
      known.set(key, (answer = work(text, ...rest)));
    }
    return answer;
  };
}

/** Works an answer out anew only when it is asked with something else than the last time. */
export function memoLast<Asked extends readonly unknown[], T>(
  work: (...asked: Asked) => T,
): (...asked: Asked) => T {
  let last: { asked: Asked; answer: T } | undefined;
  return (...asked) => {
    const isSame =
      last?.asked.length === asked.length && asked.every((value, at) => Object.is(value, last!.asked[at]));
    if (!isSame) last = { asked, answer: work(...asked) };
    return last!.answer;
  };
}
