using System;
using Engine;

namespace Norq;

// The progress bar. A long operation uses consecutive ranges of the bar, each with its own progress from 0 to 1.
public partial class Framework
{
    public sealed partial class PreludeCanvas
    {
        /// <summary>Seconds that the bar takes to reach a new value.</summary>
        const float SMOOTH_TIMES = 0.5f;

        /// <summary>The current step fills the progress bar from _lhs to _rhs, where 0 is empty and 1 is full.</summary>
        float _lhs, _rhs;
        /// <summary>Start value, target value and elapsed seconds of the bar's current movement.</summary>
        float _majorSliderValue, _majorValue, _majorTimes;
        int _lastIntValue;

        /// <summary>Starts the next range, which ends at the given fraction of the bar.</summary>
        /// <param name="clean">Whether to start again at 0. The bar is then hidden until there is progress.</param>
        public void ResetAnchor(float ratio, bool clean)
        {
            _lhs = clean ? 0 : _rhs;
            _rhs = Math.Max(_lhs, Maths.Clamp01(ratio));
            if (clean) ClearProgress();
        }

        /// <param name="value">Progress within the current range, from 0 to 1.</param>
        public void UpdateProgress(float value)
        {
            _major.sceneObject.SetActive(true);
            _progress.sceneObject.SetActive(true);
            _majorSliderValue = _major.value;
            _majorTimes = 0;
            _majorValue = _lhs + Maths.Clamp01(value) * (_rhs - _lhs);
        }

        public void ForceUpdateProgress()
        {
            _majorSliderValue = _majorValue;
            _major.value = _majorValue;
        }

        void ClearProgress()
        {
            _minor.sceneObject.SetActive(false);
            _major.sceneObject.SetActive(false);
            _progress.sceneObject.SetActive(false);
            _major.value = _minor.value = 0;
            _progress.text = ""; // set again when the bar moves
            _majorSliderValue = _majorValue = _majorTimes = 0;
            _lastIntValue = 0;
        }

        void AdvanceProgress()
        {
            _majorTimes += Time.deltaTime;
            float value = Maths.Lerp(_majorSliderValue, _majorValue, Maths.Clamp01(_majorTimes / SMOOTH_TIMES));
            _major.value = value;
            int percentage = (int)MathF.Ceiling(value * 100 - 0.001f); // subtracts a tolerance, because 0.15f * 100 is above 15
            if (percentage == _lastIntValue) return;
            _lastIntValue = percentage;
            _progress.text = $"{percentage} %";
        }
    }
}
