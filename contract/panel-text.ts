/** A text of the catalogue ("server." + code) with the values of its placeholders, each of which may be another one. */
export interface PanelText {
  code: string;
  params?: Record<string, TextValue>;
}
export type TextValue = string | number | PanelText;
