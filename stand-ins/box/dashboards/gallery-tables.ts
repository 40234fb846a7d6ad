/*
 * Builds three tables of invented sales once, when the module is loaded: orders, salons and
 * months. Each cell comes from a number that `chance` computes from the row's place and a seed,
 * which `pick` or a formula then turns into a value. Nothing is remembered between calls, so every
 * run gives the same tables. Rows are plain arrays, so their cells must stand in the order of the
 * table's columns.
 */
import type { Row, Table } from './table.ts';

/** A number from 0 up to 1 that looks like chance and is always the same. */
function chance(...seeds: readonly number[]): number {
  // Math.imul keeps the state within 32 bits, and the shifts spread the high bits over the low
  // ones. The order of seeds matters: (1, 2) and (2, 1) are different draws.
  let state = 17;
  for (const seed of seeds) {
    state = Math.imul(state ^ (seed + 1), 0x9e3779b1);
    state ^= state >>> 15;
    state = Math.imul(state, 0x85ebca6b);
    state ^= state >>> 13;
  }
  // `>>> 0` makes the signed state unsigned, so the result can't be negative and stays below 1.
  return (state >>> 0) / 2 ** 32;
}

/** One of them, each as often as its weight says. */
function pick<Item extends { readonly weight: number }>(items: readonly Item[], at: number): Item {
  // Weights are relative and needn't add up to 100. With PAYMENTS, which add up to 100, 0.5 gives
  // 50: taking off 46 leaves 4, taking off 31 goes below zero, so «По счёту» is picked.
  let left = at * items.reduce((sum, { weight }) => sum + weight, 0);
  for (const item of items) {
    left -= item.weight;
    if (left < 0) return item;
  }
  // Reached if rounding leaves a remainder of zero or more at the end. An empty list gives
  // undefined here in spite of the `!`.
  return items.at(-1)!;
}

/**
 * Dates are made and read in UTC throughout, so the time zone of the machine can't shift a day.
 */
const day = (date: number) => new Date(date).toISOString().slice(0, 10);
/**
 * toPrecision drops the noise of binary fractions: 0.32 with a step of 0.1 gives 3 * 0.1 =
 * 0.30000000000000004, which becomes 0.3.
 */
const rounded = (value: number, step: number) => Number((Math.round(value / step) * step).toPrecision(12));

const ORDERS = 1500;
const DAYS = 365;
const DAY_MS = 24 * 60 * 60 * 1000;

const PRODUCTS = [
  { category: 'Столы', name: 'Стол переговорный «Круг», дуб, 180 см', price: 64_900, weight: 3 },
  { category: 'Столы', name: 'Стол письменный «Лад»', price: 18_400, weight: 9 },
  { category: 'Столы', name: 'Стол с подъёмом «Высота»', price: 42_700, weight: 5 },
  { category: 'Кресла и стулья', name: 'Кресло «Опора» с подголовником', price: 27_300, weight: 10 },
  { category: 'Кресла и стулья', name: 'Стул для посетителей «Гость»', price: 5_900, weight: 14 },
  { category: 'Шкафы', name: 'Шкаф для документов, металл, две секции', price: 23_800, weight: 6 },
  { category: 'Шкафы', name: 'Стеллаж «Архив»', price: 12_600, weight: 7 },
  { category: 'Свет', name: 'Лампа «Луч»', price: 4_200, weight: 13 },
  { category: 'Свет', name: 'Подвесной светильник «Линия»', price: 11_900, weight: 5 },
  { category: 'Техника', name: 'Экран для переговорной', price: 89_000, weight: 2 },
  { category: 'Техника', name: 'Кофемашина', price: 54_500, weight: 2 },
  { category: 'Прочее', name: 'Прочее', price: 1_900, weight: 9 },
];
/**
 * `discount` is a share of the price: 0.12 takes 12 percent off.
 */
const CHANNELS = [
  { name: 'Интернет-магазин', weight: 38, discount: 0.04 },
  { name: 'Крупные клиенты', weight: 24, discount: 0.12 },
  { name: 'Салоны', weight: 20, discount: 0 },
  { name: 'Маркетплейсы', weight: 14, discount: 0.07 },
  { name: 'Другие', weight: 4, discount: 0 },
];
const PAYMENTS = [
  { name: 'Картой', weight: 46 },
  { name: 'По счёту', weight: 31 },
  { name: 'Частями', weight: 15 },
  { name: 'Наличными', weight: 8 },
];
/**
 * `delivery` is the usual number of days, which `order` stretches or shortens.
 */
const DISTRICTS = [
  { name: 'Центральный', weight: 40, delivery: 2 },
  { name: 'Северо-Западный', weight: 18, delivery: 3 },
  { name: 'Приволжский', weight: 17, delivery: 4 },
  { name: 'Уральский', weight: 14, delivery: 6 },
  { name: 'Дальневосточный', weight: 6, delivery: 11 },
];
/**
 * Weights count within a district. Each district above needs at least one city here, or `order`
 * would find none and throw.
 */
const CITIES = [
  { district: 'Центральный', name: 'Москва', weight: 7 },
  { district: 'Центральный', name: 'Воронеж', weight: 2 },
  { district: 'Центральный', name: 'Тула', weight: 1 },
  { district: 'Северо-Западный', name: 'Санкт-Петербург', weight: 5 },
  { district: 'Северо-Западный', name: 'Псков', weight: 1 },
  { district: 'Приволжский', name: 'Казань', weight: 3 },
  { district: 'Приволжский', name: 'Самара', weight: 2 },
  { district: 'Приволжский', name: 'Уфа', weight: 2 },
  { district: 'Уральский', name: 'Екатеринбург', weight: 4 },
  { district: 'Уральский', name: 'Тюмень', weight: 2 },
  { district: 'Дальневосточный', name: 'Владивосток', weight: 1 },
  { district: 'Дальневосточный', name: 'Хабаровск', weight: 1 },
];
/**
 * Starts with Sunday, because getUTCDay gives 0 for it.
 */
const WEEKDAYS = ['Воскресенье', 'Понедельник', 'Вторник', 'Среда', 'Четверг', 'Пятница', 'Суббота'];
const HOURS = [
  { name: '09–11', weight: 10 },
  { name: '11–13', weight: 22 },
  { name: '13–15', weight: 14 },
  { name: '15–17', weight: 24 },
  { name: '17–19', weight: 19 },
  { name: '19–21', weight: 9 },
];
/** Schools and offices buy in August and before the new year. */
const SEASONS = [0.6, 0.75, 0.95, 0.9, 0.8, 0.85, 1, 1.6, 1.25, 1, 1.15, 1.5];

const dates = Array.from({ length: DAYS }, (_, number) => {
  const date = new Date(Date.UTC(2025, 0, 1) + number * DAY_MS);
  // Sunday is 0 and Saturday is 6, and both leave no remainder when divided by 6.
  const isWeekend = date.getUTCDay() % 6 === 0;
  // A weekend day draws fewer orders: in August it weighs 1.6 * 0.45 = 0.72 against 1.6 on a
  // working day.
  return { date, weight: SEASONS[date.getUTCMonth()]! * (isWeekend ? 0.45 : 1) };
});

function order(number: number): Row {
  // Every seed below is used for one draw. Using one twice would tie two values together, and
  // changing one alters that value in all orders.
  const at = (seed: number) => chance(number, seed);
  const { date } = pick(dates, at(1));
  const product = pick(PRODUCTS, at(2));
  const channel = pick(CHANNELS, at(3));
  const district = pick(DISTRICTS, at(4));
  const city = pick(
    CITIES.filter((one) => one.district === district.name),
    at(5),
  );
  const weekday = date.getUTCDay();
  // On Sundays they open at eleven.
  const hours = weekday === 0 ? HOURS.slice(1) : HOURS;
  // The cube makes small orders common: 0.5 becomes 0.125, which gives 2 pieces to a large client
  // (0.125 * 14 = 1.75) and 1 to others. The most is 14 and 5.
  const pieces = 1 + Math.floor(at(6) ** 3 * (channel.name === 'Крупные клиенты' ? 14 : 5));
  // Two «Лад» desks from the online shop come to 18,400 * 2 * 0.96 = 35,328, rounded to 35,300.
  const total = rounded(product.price * pieces * (1 - channel.discount), 100);
  const isDelivered = channel.name !== 'Салоны';
  // The factor runs from 0.5 to just under 3.5, and the fourth power keeps long delays rare. With
  // both draws at 0.5, a usual 2 days become 2 * 1.125 = 2.25, so 2.
  const days = Math.max(1, Math.round(district.delivery * (0.5 + at(7) + at(8) ** 4 * 2)));
  // Sunday gets the number 7 so that a week sorts from Monday. Orders from salons have no days on
  // the way, and about three in ten orders have no score. The other scores run from 5 down to 2: a
  // draw below 0.5 still gives 5, as its square times 4 is less than 1.
  return [
    ...[`З-${10_000 + number}`, day(date.getTime()), WEEKDAYS[weekday]!, weekday || 7, pick(hours, at(9)).name],
    ...[product.category, product.name, channel.name, district.name, city.name, pick(PAYMENTS, at(10)).name],
    ...[pieces, total, isDelivered ? days : null, at(11) < 0.3 ? null : 5 - Math.floor(at(12) ** 2 * 4)],
  ];
}

/**
 * Rows are sorted by date, which works on text because the year comes first. Order numbers were
 * given before the sort, so they don't rise with the date.
 */
export const ORDERS_TABLE: Table = {
  columns: [
    { name: 'Заказ', type: 'string' },
    { name: 'Дата', type: 'date' },
    { name: 'День недели', type: 'string' },
    { name: 'Номер дня', type: 'integer' },
    { name: 'Время', type: 'string' },
    { name: 'Категория', type: 'string' },
    { name: 'Товар', type: 'string' },
    { name: 'Канал', type: 'string' },
    { name: 'Округ', type: 'string' },
    { name: 'Город', type: 'string' },
    { name: 'Оплата', type: 'string' },
    { name: 'Штук', type: 'integer' },
    { name: 'Сумма', type: 'number' },
    { name: 'Дней в пути', type: 'integer' },
    { name: 'Оценка', type: 'integer' },
  ],
  rows: Array.from({ length: ORDERS }, (_, number) => order(number)).sort((one, other) =>
    String(one[1]).localeCompare(String(other[1])),
  ),
};

/**
 * Name, format, area and visitors in hundreds: 94 becomes 9,400 in the table.
 */
const SALONS = [
  ['Тверская', 'Флагман', 620, 94],
  ['Невский', 'Флагман', 540, 88],
  ['Баумана', 'Флагман', 480, 71],
  ['Ленина', 'Флагман', 450, 66],
  ['Арбат', 'Городской', 260, 52],
  ['Литейный', 'Городской', 240, 47],
  ['Кремлёвская', 'Городской', 210, 36],
  ['Малышева', 'Городской', 230, 41],
  ['Плехановская', 'Городской', 190, 33],
  ['Куйбышева', 'Городской', 200, 30],
  ['Светланская', 'Городской', 220, 38],
  ['Республики', 'Городской', 180, 35],
  ['Мега', 'В торговом центре', 120, 39],
  ['Галерея', 'В торговом центре', 110, 42],
  ['Кольцо', 'В торговом центре', 90, 28],
  ['Гринвич', 'В торговом центре', 105, 31],
  ['Планета', 'В торговом центре', 95, 24],
  ['Космопорт', 'В торговом центре', 85, 21],
] as const;

/** What a year of each salon came to. Two of them had no plan, and few pay rent. */
export const SALONS_TABLE: Table = {
  columns: [
    { name: 'Салон', type: 'string' },
    { name: 'Формат', type: 'string' },
    { name: 'Площадь, м²', type: 'integer' },
    { name: 'Посетителей', type: 'integer' },
    { name: 'Купили, %', type: 'number' },
    { name: 'Средний чек', type: 'integer' },
    { name: 'Оценка', type: 'number' },
    { name: 'Возвраты, %', type: 'number' },
    { name: 'Аренда', type: 'integer' },
    { name: 'Мебель', type: 'integer' },
    { name: 'Свет', type: 'integer' },
    { name: 'Сборка и доставка', type: 'integer' },
    { name: 'Выручка', type: 'integer' },
    { name: 'План', type: 'integer' },
    { name: 'К прошлому году, %', type: 'number' },
  ],
  rows: SALONS.map(([name, format, area, thousands], place): Row => {
    // The third seed keeps these draws apart from those of the months, which end with 3.
    const at = (seed: number) => chance(place, seed, 7);
    // The smaller the salon, the larger the share of visitors who buy: from 1.3 to 1.8 percent at
    // 620 m², from 2.6 to 3.1 at 85.
    const bought = rounded(0.6 + 18 / Math.sqrt(area) + at(1) * 0.5, 0.1);
    const check = rounded(9_000 + area * 24 + at(2) * 5_000, 100);
    // Uses the rounded share and bill, so the columns agree with each other: 9,400 visitors, 1.5
    // percent and a bill of 25,000 give 3,525,000, rounded to 3,530,000.
    const revenue = rounded(((thousands * 100 * bought) / 100) * check, 10_000);
    const light = rounded(revenue * (0.12 + at(3) * 0.1), 10_000);
    const service = rounded(revenue * (0.05 + at(4) * 0.06), 10_000);
    // Places 7 and 16 have no plan.
    const plan = place % 9 === 7 ? null : rounded(revenue * (0.85 + at(5) * 0.3), 50_000);
    // Furniture is what remains after light and service, so the three add up to the revenue
    // exactly. Rent is given for every third salon, starting with the first.
    return [
      ...[name, format, area, thousands * 100, bought, check, rounded(3.9 + at(6), 0.1), rounded(1 + at(7) * 4, 0.1)],
      ...[place % 3 === 0 ? area * 2_400 : null, revenue - light - service, light, service, revenue, plan],
      rounded(-9 + at(8) * 30, 0.1),
    ];
  }),
};

/** Two years, month by month. The marketplaces came in the seventh. */
export const MONTHS_TABLE: Table = {
  columns: [
    { name: 'Месяц', type: 'date' },
    { name: 'Салоны', type: 'integer' },
    { name: 'Интернет', type: 'integer' },
    { name: 'Маркетплейсы', type: 'integer' },
    { name: 'Выручка', type: 'integer' },
    { name: 'Прибыль', type: 'integer' },
    { name: 'Цена кресла', type: 'integer' },
    { name: 'Продано кресел', type: 'integer' },
  ],
  rows: Array.from({ length: 24 }, (_, number): Row => {
    const at = (seed: number) => chance(number, seed, 3);
    const season = SEASONS[number % 12]!;
    // Salons lose 0.6 percent of their base each month while online sales gain 4.5, so the lines
    // drift apart under the same seasons.
    const salons = rounded(2_250_000 * season * (1 - number * 0.006 + at(1) * 0.08), 10_000);
    const online = rounded(1_150_000 * season * (1 + number * 0.045 + at(2) * 0.1), 10_000);
    // Null means not yet selling, which isn't the same as zero. The factor starts at 2 in July
    // 2024 and grows by one a month.
    const markets = number < 6 ? null : rounded(110_000 * season * (number - 4) * (0.8 + at(3) * 0.3), 10_000);
    const revenue = salons + online + (markets ?? 0);
    // The chair gets dearer by 260 a month, but each November is cut by 3,400: in the first it
    // costs 21,500 + 2,600 - 3,400 = 20,700.
    const price = rounded(21_500 + number * 260 + (number % 12 === 10 ? -3_400 : at(4) * 1_200), 100);
    // Date.UTC carries months past 11 into 2025. Profit is negative below a revenue of 3,200,000,
    // as in January 2024. Sales of chairs move against the price: that first November gives 420 *
    // 1.15 * 21,500 / 20,700, or 502.
    return [
      ...[day(Date.UTC(2024, number, 1)), salons, online, markets, revenue],
      ...[rounded((revenue - 3_200_000) * 0.34, 10_000), price, Math.round((420 * season * 21_500) / price)],
    ];
  }),
};
