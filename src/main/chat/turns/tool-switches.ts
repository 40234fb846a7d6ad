import {
  BROWSER_SCREENSHOT,
  HUB_PREFIX,
  PRESENTATION_ADD_PICTURE,
  PRESENTATION_SLIDE_IMAGE,
  REPORT_SIGNAL_TOOL,
  SHOW_ARTIFACT,
} from '../../../contract/tool-names.ts';

export interface TurnAbilities {
  /** The model is given pictures. */
  readonly seesImages: boolean;
  readonly editsPresentations: boolean;
  readonly temporary: boolean;
  readonly reportsFailures: boolean;
}

/** The whole record goes with every message: the engine puts it in place of the last one. */
export function toolSwitches(abilities: TurnAbilities): Readonly<Record<string, boolean>> {
  const { seesImages, editsPresentations, temporary, reportsFailures } = abilities;
  return {
    [BROWSER_SCREENSHOT]: seesImages,
    [`${HUB_PREFIX}${PRESENTATION_SLIDE_IMAGE}`]: seesImages,
    [PRESENTATION_ADD_PICTURE]: editsPresentations,
    ...(temporary && { [SHOW_ARTIFACT]: false }),
    ...(!reportsFailures && { [REPORT_SIGNAL_TOOL]: false }),
  };
}
