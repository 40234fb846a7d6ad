export interface Colours {
  readonly surface: string;
  readonly text: string;
  /** For what stands beside the text: shortcuts, dates, paths. */
  readonly quietText: string;
  readonly line: string;
  /** Behind the item under the pointer or with the focus. */
  readonly highlight: string;
  readonly accent: string;
  readonly textOnAccent: string;
}

/** How menus and dialogs of the platform look, so that they fit the program. */
export interface Look {
  /** As in CSS: names of font families. */
  readonly font: string;
  readonly light: Colours;
  readonly dark: Colours;
}
