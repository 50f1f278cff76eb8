/*
 * Identifies the device through Capacitor: an id everywhere, plus maker and model in the native
 * app.
 */
import { Device } from '@capacitor/device'
import { isNativeApp } from './platform'

export interface DeviceInfo {
  deviceId: string
  /** The phone's maker; like `deviceModel`, '' in browsers */
  deviceBrand: string
  deviceModel: string
}

/**
 * Nothing is cached or caught here, so each call asks again and callers handle rejections.
 */
export async function getDeviceInfo(): Promise<DeviceInfo> {
  const { identifier: deviceId } = await Device.getId()
  if (!isNativeApp)
    return { deviceId, deviceBrand: '', deviceModel: '' }
  const { manufacturer, model } = await Device.getInfo()
  return { deviceId, deviceBrand: manufacturer, deviceModel: model }
}
