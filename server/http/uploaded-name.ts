import type { MultipartFile } from '@fastify/multipart'

const written: Record<string, string> = { '%22': '"', '%0D': '\r', '%0A': '\n' }

/** The name of a file in a form. Browsers write the signs that would end it in another way. */
export const uploadedName = ({ filename }: MultipartFile): string => filename?.replace(/%(22|0D|0A)/g, (sign) => written[sign]) || 'file'
