/**
 * Texts of schemas and settings are few and asked for thousands of times: works each one out once.
 * Every caller gets the same answer, so it must not be changed.
 */
export function memoByText<T>(work: (text: string) => T, limit = 2000): (text: string) => T {
  const known = new Map<string, T>();
  return (text) => {
    let answer = known.get(text);
    if (answer === undefined) {
      if (known.size >= limit) known.clear();
      known.set(text, (answer = work(text)));
    }
    return answer;
  };
}
