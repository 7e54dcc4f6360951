const noticeKey = 'restartNotice'

/** Loads the page anew. The login page then shows the notice. */
export function restart(notice?: string) {
  if (notice) sessionStorage.setItem(noticeKey, notice)
  location.reload()
}

export function takeRestartNotice(): string | undefined {
  const notice = sessionStorage.getItem(noticeKey)
  sessionStorage.removeItem(noticeKey)
  return notice ?? undefined
}
