import type { Services } from 'app/services'

/** From where a stored file is shown, or its small picture: of a PDF the first page, of other files a card with their kind. */
export async function pictureAddress(
  { config }: Pick<Services, 'config'>,
  id: number | string,
  size: 'whole' | 'thumbnail' = 'whole',
): Promise<string> {
  return `${config.webServerBaseUrl}/media/${size === 'thumbnail' ? 'thumbnail/' : ''}${id}`
}
