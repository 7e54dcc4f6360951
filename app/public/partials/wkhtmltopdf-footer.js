// The document renderer opens the page with "?page=2&topage=5".
for (const part of location.search.slice(1).split('&')) {
  const [name, value = ''] = part.split('=')
  if (name === 'page' || name === 'topage') document.getElementById(name).textContent = decodeURIComponent(value)
}
