import { readFile } from 'node:fs/promises'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { backend, takePhone } from './phone'

test('a person finds out which animal they are, and keeps the picture of it', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  // Whole sentences at once.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.goto('/pagesE/pet/ai-list/ai-list')
  await page.getByRole('button', { name: '宠物专属性格测试' }).click()

  for (let step = 1; step <= 15; step++) {
    await page.getByText(`第 ${step} / 15 题`).waitFor()
    if (step === 8) {
      await page.reload()
      await page.getByText('第 8 / 15 题').waitFor()
    }
    if (step === 15) await backend.control('next', { path: '/app-api/pet/pet/get-pet-personality', status: 502 })
    await page
      .locator('.answers button')
      .nth(step % 4)
      .dblclick()
  }
  await page.getByRole('button', { name: '重试' }).click()
  await page.getByText('恭喜你解锁专属宠物').waitFor()
  await page.reload()
  await page.getByText('恭喜你解锁专属宠物').waitFor()
  expect(await page.getByRole('listitem').count()).toBe(15)

  await page.getByRole('button', { name: '生成分享图' }).click()
  const saved = page.waitForEvent('download')
  await page.getByRole('button', { name: '保存到本地' }).click()
  const { width, height } = await sharp(await readFile(await (await saved).path())).metadata()
  expect([width, height]).toEqual([750, 1320])
})

test('the assistants answer inside the app, and take pictures only', async () => {
  const { page } = await takePhone({ signedInAs: '13800000001' })
  await page.goto('/pagesB/user/customer-service/customer-service')
  const chat = page.frameLocator('iframe')
  const field = chat.getByPlaceholder('说点什么')
  await field.fill('我的设备离线了')
  await page.reload()
  await expect.poll(() => field.inputValue()).toBe('我的设备离线了')
  await chat.getByRole('button', { name: '发送' }).click()
  await chat.getByText('先看设备有没有通电').waitFor()
  await page.reload()
  await chat.getByText('我是本地演示客服').waitFor()
  // By then it would be back.
  await page.waitForTimeout(500)
  expect(await field.inputValue()).toBe('')

  await page.evaluate(() => localStorage.setItem('dark_mode', 'true'))
  await page.goto('/pagesE/pet/ai-list/ai-list')
  await page.getByRole('button', { name: '宠物识别' }).click()
  const warnings: string[] = []
  page.on('dialog', (dialog) => {
    warnings.push(dialog.message())
    void dialog.accept()
  })
  const photo = chat.getByLabel('发照片')
  await photo.setInputFiles({ name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('x') })
  await photo.setInputFiles('public/static/cat/1.png')
  await chat.getByText('照片收到了').waitFor()
  expect(await chat.locator('.photo').count()).toBe(1)
  expect(warnings).toEqual(['仅支持上传图片'])
  // The page in the frame knows that it is night, and keeps the colours of the photo.
  expect(await chat.locator('.night .photo').evaluate((photo) => getComputedStyle(photo).filter)).toContain('invert')
})
