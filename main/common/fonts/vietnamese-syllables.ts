/** How Vietnamese is spelt: every word is one syllable, and only so many letters can follow one another in it. */

const onsets = "b|ch?|d|đ|gh?|gi|h|kh?|l|m|ngh?|nh?|ph?|qu(?![ouư])|r|s|th?|tr?|v|x";
const rhymes = [
  "a(?:ch?|i|m|ng?|nh|o|p|t|u|y)?",
  "ă(?:c|m|ng?|p|t)",
  "â(?:c|m|ng?|p|t|u|y)",
  "e(?:c|m|ng?|o|p|t)?",
  "ê(?:ch|m|n|nh|p|t|u)?",
  "i(?:a|ch|m|n|nh|p|t|u)?",
  "[iy]ê(?:c|m|ng?|p|t|u)",
  "o(?:c|i|m|ng?|p|t)?",
  "o(?:a(?:ch?|i|m|ng?|nh|o|t|y)?|ă(?:c|m|ng?|t)|e(?:n|o|t)?)",
  "ô(?:c|i|m|ng?|p|t)?",
  "ơ(?:i|m|n|p|t)?",
  "u(?:a|c|i|m|ng?|p|t)?",
  "u(?:ô(?:c|i|m|ng?|t)|â(?:ng?|t|y)|ê(?:ch|nh)?|ơ|y(?:a|ch|nh|t|u|ên|êt)?)",
  "ư(?:a|c|i|ng|t|u)?",
  "ươ(?:c|i|m|ng?|p|t|u)",
  "y(?:ch|nh|t)?",
];
const syllable = new RegExp(`^(?:${onsets})?(?:${rhymes.join("|")})$`);
/** None of them stands over a consonant. */
const tones = /(?<!n)[\u0300\u0301\u0303\u0309\u0323]/g;
/** Before these a voice can only rise, or fall short. */
const stopped = /(?:ch?|p|t)$/;
const risingOrShort = /^[\u0301\u0323]$/;
const written = /^(?:\p{Lu}?\p{Ll}*|\p{Lu}+)$/u;

/** Whether a word can be one of Vietnamese as it is written, in letters of today. */
export function isVietnamese(word: string): boolean {
  const parts = word.toLowerCase().normalize("NFD");
  const letters = parts.replace(tones, "").normalize();
  const tone = parts.match(tones)?.join("") ?? "";
  const canSound = stopped.test(letters) ? risingOrShort.test(tone) : tone.length <= 1;
  return canSound && written.test(word.normalize()) && syllable.test(letters);
}
