import { idOf } from 'core/utils/vyx-utility/record-values'

/** The id of a chosen option, or a text that was never chosen. Empty where nothing is. */
export const chosenText = (chosen: unknown): string => String(idOf(chosen) ?? '')
