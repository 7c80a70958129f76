// The ways in which Word files and slides write the numbers of lists, pages and notes.
import { countInSigns } from "./countInSigns.ts";

const ROMAN = { m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 };

/** Each sign stands for its place. Behind the last one they are doubled. */
const SIGNS: Record<string, string> = {
  lowerLetter: "abcdefghijklmnopqrstuvwxyz",
  upperLetter: "ABCDEFGHIJKLMNOPQRSTUVWXYZ",
  russianLower: "абвгдежзиклмнопрстуфхцчшщыэюя",
  russianUpper: "АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЫЭЮЯ",
  hebrew2: "אבגדהוזחטיכלמנסעפצקרשת",
  arabicAlpha: "أبتثجحخدذرزسشصضطظعغفقكلمنهوي",
  aiueo: "アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン",
  iroha: "イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセスン",
  ganada: "가나다라마바사아자차카타파하",
  chosung: "ㄱㄴㄷㄹㅁㅂㅅㅇㅈㅊㅋㅌㅍㅎ",
  ideographTraditional: "甲乙丙丁戊己庚辛壬癸",
  ideographZodiac: "子丑寅卯辰巳午未申酉戌亥",
};

/** The digits from zero on, and what ten, a hundred and a thousand are called. */
const COUNTING: [format: RegExp, digits: string, units: string][] = [
  [/^chineseLegal/, "零壹贰叁肆伍陆柒捌玖", "拾佰仟"],
  [/^ideographLegal/, "零壹貳參肆伍陸柒捌玖", "拾佰仟"],
  [/^(?:chinese|japanese|taiwanese|korean)(?:Counting|Digital)/, "零一二三四五六七八九", "十百千"],
];

const DIGITS: Record<string, string> = { hindiNumbers: "deva", ideographDigital: "hanidec", thaiNumbers: "thai" };

function writeRoman(value: number): string {
  let text = "";
  let rest = value;
  for (const [letters, worth] of Object.entries(ROMAN)) for (; rest >= worth; rest -= worth) text += letters;
  return text;
}

/** Formats that it doesn't know are written with digits. */
export function formatNumber(value: number, format: string): string {
  const plain = String(value);
  if (format === "none") return "";
  if (value < 1 || value > 9999) return plain;
  const signs = SIGNS[format];
  if (signs) return signs.charAt((value - 1) % signs.length).repeat(Math.min(Math.ceil(value / signs.length), 99));
  const counting = COUNTING.find(([names]) => names.test(format));
  if (counting) return countInSigns(plain, counting[1], counting[2]).replace(/^一十/, "十");
  const digits = DIGITS[format];
  if (digits) return new Intl.NumberFormat(`en-u-nu-${digits}`, { useGrouping: false }).format(value);
  switch (format) {
    case "lowerRoman":
      return writeRoman(value);
    case "upperRoman":
      return writeRoman(value).toUpperCase();
    case "decimalZero":
      return plain.padStart(2, "0");
    case "numberInDash":
      return `- ${plain} -`;
    case "ordinal":
      return plain + (/1\d$/.test(plain) ? "th" : (["th", "st", "nd", "rd"][value % 10] ?? "th"));
    default:
      return format.startsWith("decimalEnclosedCircle") && value <= 20 ? String.fromCodePoint(0x245f + value) : plain;
  }
}
