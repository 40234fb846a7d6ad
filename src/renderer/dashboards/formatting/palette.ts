/** What charts are drawn with in one colour scheme. */
export interface Palette {
  /** Of categories and series, in this order. */
  readonly categorical: readonly string[];
  readonly single: string;
  readonly highlight: string;
  /** Marks beside a highlight. */
  readonly muted: string;
  /** The rest of the categories, and those for which no colour was left. */
  readonly other: string;
  /** From low to high. */
  readonly seq: readonly string[];
  /** From negative over neutral to positive. */
  readonly div: readonly string[];
}

export const PALETTE: Readonly<Record<'light' | 'dark', Palette>> = {
  light: {
    categorical: ['#2a78d6', '#1baf7a', '#eda100', '#e87ba4', '#6250d6', '#008300', '#0b8fa3', '#a8652a'],
    single: '#2a78d6',
    highlight: '#1c5cab',
    muted: '#d3cdc5',
    other: '#a39b91',
    seq: ['#e3eefc', '#9ec5f4', '#5598e7', '#256abf', '#0d366b'],
    div: ['#b3245b', '#e3a0b8', '#ece7e0', '#86b6ef', '#1c5cab'],
  },
  dark: {
    categorical: ['#3987e5', '#199e70', '#c98500', '#d55181', '#9085e9', '#2f9a2f', '#1a9fb3', '#b8753a'],
    single: '#3987e5',
    highlight: '#6da7ec',
    muted: '#3a3530',
    other: '#6e675f',
    seq: ['#1f2b3d', '#184f95', '#2a78d6', '#6da7ec', '#cde2fb'],
    div: ['#e66790', '#7a3550', '#3a3530', '#2d5a92', '#6da7ec'],
  },
};
