/** By which the browser's own lines begin in what the model reads, also behind signs that are taken out later. */
const OWN_MARK = /^(?=(?:(?!\n)[\s\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}])*[✓✗✕∅→↗⏭↺⚠👤])/gmu;

/** Lines of a page's own words: none can pass for what the browser says, such as that the person has pressed a button. */
export const pageWords = (text: string) => text.replace(OWN_MARK, 'текст: ');
