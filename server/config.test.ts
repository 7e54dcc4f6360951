import { expect, it } from 'vitest'
import { misspelt, readConfig, summaryOf } from './config'

it.each([
  [{ DATABASE_URL: 'mysql://a:b@db/firm' }, 'DATABASE_URL cannot be used'],
  [{ DATABASE_URL: 'postgres://a:b#c@db/firm' }, 'written as %23'],
  [{ DATABASE_URL: 'postgres://a:b' }, 'DATABASE_URL cannot be used'],
  [{ PUBLIC_URL: 'firm.example' }, 'https://firm.example'],
  [{ SMTP_URL: 'smtp://mail.example' }, 'SMTP_URL needs MAIL_FROM'],
  [{ SMS_HOOK_TOKEN: 'token' }, 'SMS_HOOK_TOKEN needs SMS_HOOK_URL'],
  [{ ANDROID_APP_CERT: '14:6D' }, 'ANDROID_APP_CERT cannot be used'],
  [{ PORT: 'http' }, 'PORT must be a whole number'],
])('%o is refused by name', (env, message) => {
  expect(() => readConfig(env)).toThrow(message)
})

it('takes addresses as they are written', () => {
  const tiles = 'https://{s}.tiles.example/{z}/{x}/{y}.png'
  expect(readConfig({ TILE_SERVER_URL: tiles, DATABASE_URL: 'postgresql:///firm' }).tileServerUrl).toBe(tiles)
})

it('notices names that are nearly settings', () => {
  expect(misspelt({ DATABSE_URL: 'a', DATA_DRI: 'b', DATABASE_URL: 'c', HOME: 'd', POST: 'e', PUBLIC_URLS: 'f' })).toEqual([
    ['DATABSE_URL', 'DATABASE_URL'],
    ['DATA_DRI', 'DATA_DIR'],
    ['PUBLIC_URLS', 'PUBLIC_URL'],
  ])
})

it('tells what it works with, and no password', () => {
  const mail = { SMTP_URL: 'smtps://me:hidden@mail.example', MAIL_FROM: 'a@b.example' }
  expect(summaryOf(readConfig({ DATABASE_URL: 'postgres://me:hidden@db/firm', ...mail }))).toBe(
    'Records: PostgreSQL at db:5432. Mail: mail.example. Text messages: data/outbox.',
  )
})
