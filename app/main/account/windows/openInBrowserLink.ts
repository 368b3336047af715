/** A script for the pages of the service's site: it gives the header a link that opens the page in the browser. */
export const openInBrowserScript = (base: string) => `(${addLink})(${JSON.stringify(base)})`

/** Runs in the page, where nothing of this file is known. */
const addLink = (base: string) => {
  const header = document.querySelector('[data-embed-header]')
  // After a failed load, the window still names an address of the site, but shows another page.
  if (location.origin !== new URL(base).origin || !header) return
  if (document.getElementById('vlOpenInBrowser')) return
  const address = new URL(location.href)
  address.searchParams.delete('embed')
  address.searchParams.delete('theme')
  const link = document.createElement('a')
  link.id = 'vlOpenInBrowser'
  link.textContent = 'Open in browser ↗'
  link.title = 'Open this page in your browser'
  link.href = address.href
  link.target = '_blank'
  link.rel = 'noopener'
  header.append(link)
}
