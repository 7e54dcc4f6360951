/**
 * How stored layouts are cleaned before they are shown or printed, as settings of the cleaner: tables, pictures and styles stay,
 * nothing that runs, loads a page or asks for input. Without FORCE_BODY a style block at the beginning is lost.
 */
export const documentCleaning = {
  USE_PROFILES: { html: true },
  FORCE_BODY: true,
  FORBID_TAGS: ['form', 'input', 'button', 'select', 'option', 'optgroup', 'textarea', 'datalist', 'dialog', 'template', 'slot'],
}
