/** The Vietnamese lunisolar calendar, from series for the new moon and the sun. Days are Julian day numbers. */

export interface LunarDate {
  ngay: number;
  thang: number;
  nam: number;
  /** The month is a leap month. */
  nhuan: boolean;
}

const { floor, PI } = Math;
/** UTC+7, in days. */
const lunarTimeZone = 7 / 24;
const meanMonth = 29.530588853;
/** The new moon of January 1900, from which all are counted. */
const firstNewMoon = 2415021.076998695;

const sin = (degrees: number) => Math.sin((degrees * PI) / 180);

/** The lunar date of a day written YYYY-MM-DD. */
export function lunarDateOf(iso: string): LunarDate | undefined {
  const [, year = 0, month = 0, day = 0] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(iso)?.map(Number) ?? [];
  return month >= 1 && month <= 12 && day >= 1 && day <= 31
    ? solarToLunar(day, month, year)
    : undefined;
}

function solarToLunar(day: number, month: number, year: number): LunarDate {
  const dayNumber = julianDayNumber(day, month, year);
  // The true new moon can come a day after the mean one, so the month may have begun two mean ones ago.
  let k = floor((dayNumber - firstNewMoon) / meanMonth) + 1;
  while (newMoonDay(k) > dayNumber) k--;
  const monthStart = newMoonDay(k);

  const endYear = lunarMonth11(year) >= monthStart ? year : year + 1;
  const start = lunarMonth11(endYear - 1);
  const monthsIn = floor((monthStart - start) / 29);
  const leapOffset =
    lunarMonth11(endYear) - start > 365 ? leapMonthOffset(start) : Number.POSITIVE_INFINITY;
  const thang = ((monthsIn + (monthsIn >= leapOffset ? 9 : 10)) % 12) + 1;
  return {
    ngay: dayNumber - monthStart + 1,
    thang,
    nam: thang >= 11 && monthsIn < 4 ? endYear - 1 : endYear,
    nhuan: monthsIn === leapOffset,
  };
}

/** Before 15 October 1582 by the Julian calendar. */
function julianDayNumber(day: number, month: number, year: number): number {
  const a = floor((14 - month) / 12);
  const y = year + 4800 - a;
  const days = day + floor((153 * (month + 12 * a - 3) + 2) / 5) + 365 * y + floor(y / 4);
  const gregorian = days - floor(y / 100) + floor(y / 400) - 32045;
  return gregorian < 2299161 ? days - 32083 : gregorian;
}

function newMoonTime(k: number): number {
  const T = k / 1236.85;
  const T2 = T * T;
  const T3 = T2 * T;
  const mean =
    2415020.75933 +
    29.53058868 * k +
    0.0001178 * T2 -
    0.000000155 * T3 +
    0.00033 * sin(166.56 + 132.87 * T - 0.009173 * T2);
  // The mean anomalies of sun and moon, and the moon's argument of latitude.
  const M = 359.2242 + 29.10535608 * k - 0.0000333 * T2 - 0.00000347 * T3;
  const Mp = 306.0253 + 385.81691806 * k + 0.0107306 * T2 + 0.00001236 * T3;
  const F = 21.2964 + 390.67050646 * k - 0.0016528 * T2 - 0.00000239 * T3;
  const correction =
    (0.1734 - 0.000393 * T) * sin(M) +
    0.0021 * sin(2 * M) -
    0.4068 * sin(Mp) +
    0.0161 * sin(2 * Mp) -
    0.0004 * sin(3 * Mp) +
    0.0104 * sin(2 * F) -
    0.0051 * sin(M + Mp) -
    0.0074 * sin(M - Mp) +
    0.0004 * sin(2 * F + M) -
    0.0004 * sin(2 * F - M) -
    0.0006 * sin(2 * F + Mp) +
    0.001 * sin(2 * F - Mp) +
    0.0005 * sin(2 * Mp + M);
  const deltaT =
    T < -11
      ? 0.001 + 0.000839 * T + 0.0002261 * T2 - 0.00000845 * T3 - 0.000000081 * T * T3
      : -0.000278 + 0.000265 * T + 0.000262 * T2;
  return mean + correction - deltaT;
}

const newMoonDay = (k: number) => floor(newMoonTime(k) + 0.5 + lunarTimeZone);

/** The twelfth of the ecliptic that the sun is in as a local day begins; the winter solstice begins number 9. */
function sunSector(dayNumber: number): number {
  const T = (dayNumber - 0.5 - lunarTimeZone - 2451545) / 36525;
  const T2 = T * T;
  const M = 357.5291 + 35999.0503 * T - 0.0001559 * T2 - 0.00000048 * T * T2;
  const meanLongitude = 280.46645 + 36000.76983 * T + 0.0003032 * T2;
  const longitude =
    meanLongitude +
    (1.9146 - 0.004817 * T - 0.000014 * T2) * sin(M) +
    (0.019993 - 0.000101 * T) * sin(2 * M) +
    0.00029 * sin(3 * M);
  return floor((longitude - 360 * floor(longitude / 360)) / 30);
}

/** The first day of the month that holds the year's winter solstice. */
function lunarMonth11(year: number): number {
  const k = floor((julianDayNumber(31, 12, year) - 2415021) / meanMonth);
  return sunSector(newMoonDay(k)) >= 9 ? newMoonDay(k - 1) : newMoonDay(k);
}

/** In a year of 13 months: how many after month 11 comes the first in which the sun enters no new sector. */
function leapMonthOffset(month11: number): number {
  const k = floor((month11 - firstNewMoon) / meanMonth + 0.5);
  const sectorAt = (offset: number) => sunSector(newMoonDay(k + offset));
  let offset = 1;
  while (offset < 13 && sectorAt(offset + 1) !== sectorAt(offset)) offset++;
  return offset;
}
