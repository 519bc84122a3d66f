// Private: blending on a CUDA device, where there is one.
#pragma once

// Finds a device and makes it current. False without a device, a driver, or CUDA in this build.
bool SelectCudaDevice();

// Blends a band of three-channel pictures by the weights of A; the result replaces A. False when the device
// fails; A then still holds picture A.
bool CudaBlend(float* a, const float* b, const float* weights, int width, int height);
