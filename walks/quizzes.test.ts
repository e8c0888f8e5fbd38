/*
 * Plays the personality quiz up to the downloaded picture, and chats with customer service and pet
 * recognition. Both tests reload the page on the way to check what survives: the position in the
 * quiz, its result, and the draft of a message. The chats run in an iframe. Its locator is looked
 * up again at each use, so one variable serves across the reloads and for both chats.
 */
import { readFile } from 'node:fs/promises'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { backend, createPhone } from './phone'

test('a user answers the personality quiz, gets an animal and saves the picture of the result', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  // Without animations, the questions appear at once and not letter by letter.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.goto('/pagesE/pet/ai-list/ai-list')
  await page.getByRole('button', { name: '宠物专属性格测试' }).click()

  for (let questionNumber = 1; questionNumber <= 15; questionNumber++) {
    await page.getByText(`第 ${questionNumber} / 15 题`).waitFor()
    // Seven questions are answered by now. The quiz must continue at the eighth and not start
    // again.
    if (questionNumber === 8) {
      await page.reload()
      await page.getByText('第 8 / 15 题').waitFor()
    }
    // The last answer triggers the request for the result, so the failure has to be prepared
    // before it.
    if (questionNumber === 15)
      await backend.callTestRoute('next', { path: '/app-api/pet/pet/get-pet-personality', status: 502 })
    await page
      .locator('.answers button')
      .nth(questionNumber % 4)
      .dblclick()
  }
  await page.getByRole('button', { name: '重试' }).click()
  await page.getByText('恭喜你解锁专属宠物').waitFor()
  await page.reload()
  await page.getByText('恭喜你解锁专属宠物').waitFor()
  // The result lists one item for each of the 15 questions, including those answered before the
  // reload.
  expect(await page.getByRole('listitem').count()).toBe(15)

  await page.getByRole('button', { name: '生成分享图' }).click()
  // Starts to wait before the tap, so that a quick download is not missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存到本地' }).click()
  const { width, height } = await sharp(await readFile(await (await download).path())).metadata()
  // Measures the saved file itself, whose size does not depend on the 390 pixels of the phone's
  // width.
  expect([width, height]).toEqual([750, 1320])
})

test('a user gets answers from customer service and from pet recognition, which accepts only pictures', async () => {
  const { page } = await createPhone({ signedInAs: '13800000001' })
  await page.goto('/pagesB/user/customer-service/customer-service')
  const chatFrame = page.frameLocator('iframe')
  const messageField = chatFrame.getByPlaceholder('说点什么')
  await messageField.fill('我的设备离线了')
  await page.reload()
  // Polls, because the frame loads again and fills in the draft only after that.
  await expect.poll(() => messageField.inputValue()).toBe('我的设备离线了')
  await chatFrame.getByRole('button', { name: '发送' }).click()
  await chatFrame.getByText('先看设备有没有通电').waitFor()
  await page.reload()
  await chatFrame.getByText('我是本地演示客服').waitFor()
  // Waits, because a restored draft would appear in this time.
  await page.waitForTimeout(500)
  expect(await messageField.inputValue()).toBe('')

  // Set before the next page opens, so that the page finds the value when it loads.
  await page.evaluate(() => localStorage.setItem('dark_mode', 'true'))
  await page.goto('/pagesE/pet/ai-list/ai-list')
  await page.getByRole('button', { name: '宠物识别' }).click()
  const warnings: string[] = []
  // Once there is a listener, Playwright no longer closes dialogs by itself. Without `accept()`,
  // the page would hang at the warning.
  page.on('dialog', (dialog) => {
    warnings.push(dialog.message())
    void dialog.accept()
  })
  const photoInput = chatFrame.getByLabel('发照片')
  await photoInput.setInputFiles({ name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('x') })
  await photoInput.setInputFiles('public/static/cat/1.png')
  await chatFrame.getByText('照片收到了').waitFor()
  // The text file must lead to the warning only, so the picture is the single photo in the chat.
  expect(await chatFrame.locator('.photo').count()).toBe(1)
  expect(warnings).toEqual(['仅支持上传图片'])
  // In dark mode, the page in the frame inverts its colours. The photo is inverted again, so that it looks normal.
  expect(
    await chatFrame.locator('.night .photo').evaluate((photoInput) => getComputedStyle(photoInput).filter),
  ).toContain('invert')
})
