/*
 * Joins the sign-in, desktop hand-over, site and embedded pages into one route list; all but the
 * embedded ones share the given records.
 */
import type { Route } from '../http/route'
import type { Records } from '../records/records'
import { desktopSignInPage } from './desktop-sign-in-page'
import { embeddedPages } from './embedded-pages'
import { signInPages } from './sign-in-pages'
import { sitePages } from './site-pages'

export function webPages(records: Records): Route[] {
  return [
    ...signInPages(records),
    desktopSignInPage(records),
    ...sitePages(records),
    ...embeddedPages(),
  ]
}
