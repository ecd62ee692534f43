/** The initials that stand for a person without a picture, from their name or e-mail address. */
export function initialsOf(name: string): string {
  const words =
    name
      .trim()
      .split('@', 1)[0]
      ?.match(/[a-z\d]+/gi) ?? [];
  const [first, second] = words;
  if (!first) return '·';
  return (second ? first.slice(0, 1) + second.slice(0, 1) : first.slice(0, 2)).toUpperCase();
}
