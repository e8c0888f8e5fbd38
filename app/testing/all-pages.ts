/*
 * Joins both page lists, with the first pages leading.
 */
import { firstPages } from '../first-pages'
import { routes } from '../routes'

export const allPages = [...firstPages, ...routes]
