/** Where menus and hints stand: they belong to no other part of the window. */
export const layerPlace = () => document.getElementById('layers');
