/** Something has changed, mostly at the server, that the person should know. */
export interface StateNotice {
  readonly kind: 'box-lost' | 'box-back' | 'groups-left' | 'groups-joined' | 'skills-gone' | 'texts-unsaved';
  readonly title: string;
  readonly body: string;
}
