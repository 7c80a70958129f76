/** Of each four digits, from the last. */
const GROUPS = ["", "万", "亿", "万亿"];

/**
 * A whole number as it is read in Chinese, such as 10203 as "一万零二百零三".
 * @param digits From zero on.
 * @param units What ten, a hundred and a thousand are called.
 */
export function countInSigns(number: string, digits: string, units: string): string {
  const zero = digits.charAt(0);
  const endingZero = new RegExp(`(?<=.)${zero}$`);
  let written = "";
  for (let i = 0; i < number.length; i++) {
    const place = number.length - 1 - i;
    const digit = Number(number.charAt(i));
    if (digit > 0) written += digits.charAt(digit) + units.charAt((place % 4) - 1);
    // One stands for all that follow each other.
    else if (!written.endsWith(zero)) written += zero;
    if (place % 4 === 0 && Number(number.slice(Math.max(0, i - 3), i + 1)) > 0)
      written = written.replace(endingZero, "") + GROUPS[place / 4];
  }
  return written.replace(endingZero, "");
}
